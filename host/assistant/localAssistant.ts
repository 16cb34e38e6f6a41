import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { atomicWrite, readIfPresent } from '../../platform/atomicWrite'
import {
  DEFAULT_LOCAL_ASSISTANT,
  type HistoryRow,
  historyRowsSchema,
  type LocalAssistantSettings,
  type LocalHistory,
  type LocalHistorySave,
  localAssistantSettingsSchema,
  type localSaveSchema,
  type PublicAssistantSettings,
} from '../../shared/localAssistant'
import { sha256Json } from '../basics/digest'
import { oneAtATime } from '../basics/oneAtATime'
import { sendKestavNetworkRequest } from '../server/kestavHttp'
import { getServerUrl } from '../system/config'
import { desktop } from '../system/desktop'
import { userDataDirectory } from '../system/environment'

const UNREADABLE = 'تعذر فتح البيانات المشفرة للمساعد على هذا الجهاز'

const file = (name: string) => join(userDataDirectory(), name)
const settingsFile = () => file('local-assistant.json')
/** One for each endpoint, so that changing it never sends a token to another machine. */
const tokenFile = ({ provider, host, port }: LocalAssistantSettings) =>
  file(`assistant-token-${sha256Json([provider, host, port])}.bin`)
const historyFile = (scope: string) => file(`assistant-history-${scope}.bin`)

export async function assistantSettings(): Promise<LocalAssistantSettings> {
  try {
    const text = await readIfPresent(settingsFile())
    return text === null
      ? DEFAULT_LOCAL_ASSISTANT
      : localAssistantSettingsSchema.parse(JSON.parse(text.toString('utf8')))
  } catch {
    throw new Error('تعذر قراءة إعدادات المساعد المحلي. أعد حفظ إعدادات الربط.')
  }
}

export const assistantToken = async (settings: LocalAssistantSettings): Promise<string> =>
  (await readEncrypted(tokenFile(settings))) ?? ''

export async function assistantPublicSettings(): Promise<PublicAssistantSettings> {
  const settings = await assistantSettings()
  return { settings, hasToken: (await assistantToken(settings)) !== '' }
}

export async function configureAssistant({
  settings,
  token,
  clearToken,
}: z.output<typeof localSaveSchema>): Promise<PublicAssistantSettings> {
  if (clearToken) await rm(tokenFile(settings), { force: true })
  if (token) await writeEncrypted(tokenFile(settings), token)
  await atomicWrite(settingsFile(), JSON.stringify(settings))
  return assistantPublicSettings()
}

const liveSession = z.object({
  session: z.object({
    tenant: z.object({ id: z.number(), slug: z.string() }),
    user: z.object({ id: z.number() }),
    branch: z.object({ id: z.number() }).nullish(),
    branch_scope: z.string(),
    // The server's whole list, not only the keys that this client knows.
    permissions: z.array(z.string()),
  }),
})

/** Whose conversation it is. Another user, branch or set of permissions has another file. */
async function historyScope(): Promise<string> {
  const reply = await sendKestavNetworkRequest({ method: 'GET', path: '/api/v1/desktop/auth/session' })
  const live = reply.ok ? liveSession.safeParse(reply.data).data : undefined
  if (!live) throw new Error('حفظ المحادثة يحتاج جلسة كيستاف موثقة واتصالاً بالخادم')
  const { tenant, user, branch, branch_scope, permissions } = live.session
  const keys = [...permissions].sort()
  return sha256Json([await getServerUrl(), tenant.id, tenant.slug, user.id, branch_scope, branch?.id ?? null, keys])
}

export async function loadAssistantHistory(): Promise<LocalHistory> {
  const scope = await historyScope()
  const { remember } = await assistantSettings()
  const saved = remember ? await readEncrypted(historyFile(scope)) : null
  return { scope, rows: saved === null ? [] : readRows(saved) }
}

function readRows(text: string): HistoryRow[] {
  try {
    return historyRowsSchema.parse(JSON.parse(text))
  } catch {
    throw new Error(UNREADABLE)
  }
}

/** An answer's late save must not bring a cleared conversation back. */
const inTurn = oneAtATime()

export const saveAssistantHistory = ({ expectedScope, rows }: LocalHistorySave): Promise<void> =>
  inTurn(async () => {
    const scope = await historyScope()
    if (scope !== expectedScope) throw new Error('تغير الحساب أو الفرع. أعد فتح محادثة المساعد.')
    if (!rows.length) await rm(historyFile(scope), { force: true })
    else if ((await assistantSettings()).remember) await writeEncrypted(historyFile(scope), JSON.stringify(rows))
  })

async function readEncrypted(path: string): Promise<string | null> {
  try {
    const data = await readIfPresent(path)
    return data && desktop().secrets.decrypt(data)
  } catch {
    throw new Error(UNREADABLE)
  }
}

async function writeEncrypted(path: string, text: string): Promise<void> {
  const { secrets } = desktop()
  if (!secrets.available()) throw new Error('التشفير المحلي غير متاح. استخدم محادثة الجلسة الحالية بدون حفظ.')
  await atomicWrite(path, secrets.encrypt(text))
}
