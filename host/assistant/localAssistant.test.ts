import { readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { localAssistantSettingsSchema } from '../../shared/localAssistant'
import { testDesktop, testServer, testUserData } from '../../test/host/testDesktop'
import { setServerUrl } from '../system/config'
import {
  assistantPublicSettings,
  assistantToken,
  configureAssistant,
  loadAssistantHistory,
  saveAssistantHistory,
} from './localAssistant'

const ollama = localAssistantSettingsSchema.parse({ remember: true })
const lmstudio = localAssistantSettingsSchema.parse({ provider: 'lmstudio', port: 1234 })

let data: Awaited<ReturnType<typeof testUserData>>
let host: ReturnType<typeof testDesktop>
beforeEach(async () => {
  data = await testUserData()
  host = testDesktop()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => data.remove())

test('each endpoint has its own token', async () => {
  expect(await assistantPublicSettings()).toMatchObject({ settings: { enabled: false }, hasToken: false })
  expect(await configureAssistant({ settings: ollama, token: 'secret' })).toEqual({ settings: ollama, hasToken: true })
  expect(await configureAssistant({ settings: lmstudio })).toEqual({ settings: lmstudio, hasToken: false })
  expect(await configureAssistant({ settings: ollama })).toMatchObject({ hasToken: true })
  await configureAssistant({ settings: ollama, token: 'new', clearToken: true })
  expect(await assistantToken(ollama)).toBe('new')
  expect(await configureAssistant({ settings: ollama, clearToken: true })).toMatchObject({ hasToken: false })
})

test('unreadable settings are reported until they are saved anew', async () => {
  await writeFile(join(data.folder, 'local-assistant.json'), '{"port":80}')
  await expect(assistantPublicSettings()).rejects.toThrow('تعذر قراءة إعدادات المساعد المحلي')
  await configureAssistant({ settings: ollama })
  expect(await assistantPublicSettings()).toMatchObject({ settings: ollama })
})

test('without protection no secret is written', async () => {
  host.answers.hasSecrets = false
  await expect(configureAssistant({ settings: ollama, token: 'secret' })).rejects.toThrow('التشفير المحلي غير متاح')
  expect(await readdir(data.folder)).toEqual([])
})

test('a conversation belongs to one account with one set of rights', async () => {
  let permissions = ['b', 'a']
  const server = await testServer((_, response) => {
    const session = { tenant: { id: 1, slug: 'noor' }, user: { id: 2 }, branch: null, branch_scope: 'all', permissions }
    response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify({ ok: true, session }))
  })
  await setServerUrl(server.url)
  await configureAssistant({ settings: ollama })
  const rows = [{ role: 'user', text: 'شكد؟', at: 1 }] as const
  const { scope } = await loadAssistantHistory()
  await saveAssistantHistory({ expectedScope: scope, rows: [...rows] })
  permissions = ['a', 'b']
  expect(await loadAssistantHistory()).toEqual({ scope, rows })

  permissions = ['a']
  expect(await loadAssistantHistory()).toMatchObject({ rows: [] })
  await expect(saveAssistantHistory({ expectedScope: scope, rows: [] })).rejects.toThrow('تغير الحساب أو الفرع')

  permissions = ['a', 'b']
  await configureAssistant({ settings: { ...ollama, remember: false } })
  await saveAssistantHistory({ expectedScope: scope, rows: [] })
  await configureAssistant({ settings: ollama })
  expect(await loadAssistantHistory()).toEqual({ scope, rows: [] })
  server.close()
  await expect(loadAssistantHistory()).rejects.toThrow('حفظ المحادثة يحتاج جلسة كيستاف موثقة واتصالاً بالخادم')
})
