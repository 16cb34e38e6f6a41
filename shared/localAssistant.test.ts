import { expect, test } from 'vitest'
import {
  DEFAULT_LOCAL_ASSISTANT,
  isCloudModel,
  localChatSchema,
  localHostSchema,
  localProbeSchema,
  normalizeTranscript,
} from './localAssistant'

test('the assistant comes switched off, on this computer', () => {
  expect(DEFAULT_LOCAL_ASSISTANT).toEqual({
    enabled: false,
    provider: 'ollama',
    host: '127.0.0.1',
    port: 11434,
    model: '',
    contextTokens: 8192,
    timeoutSeconds: 120,
    maxRounds: 4,
    tools: true,
    vision: false,
    remember: false,
    instructions: '',
    speech: false,
    speechPort: 8080,
    serverFallback: false,
  })
})

test('only this computer and the local network are asked', () => {
  const isAllowed = (host: string) => localHostSchema.safeParse(host).success
  expect(['127.0.0.1', '10.1.2.3', '172.31.0.5', ' 192.168.1.20 '].filter((host) => !isAllowed(host))).toEqual([])
  const refused = [
    '127.0.0.2',
    '172.32.0.1',
    '192.169.0.1',
    '010.0.0.1',
    '10.0.0.256',
    '10.0.0',
    '10.0.0.1.',
    '8.8.8.8',
  ]
  expect([...refused, 'localhost', '10.0.0.1.example.com'].filter(isAllowed)).toEqual([])
})

test('a model on somebody else’s machines is told by its name', () => {
  expect(['gpt:cloud', 'gpt-Cloud', 'gpt:20b-cloud-x'].every(isCloudModel)).toBe(true)
  expect(['cloudy', 'cloud-7b', 'x:cloudy'].some(isCloudModel)).toBe(false)
})

test('a question has limits', () => {
  const message = { role: 'user', content: 'شكد' }
  const tool = { name: 'search', description: '', parameters: {} }
  const isValid = (chat: unknown) => localChatSchema.safeParse(chat).success
  expect(isValid({ messages: Array(48).fill(message), tools: Array(16).fill(tool) })).toBe(true)
  expect(isValid({ messages: [{ role: 'tool', content: '{}' }] })).toBe(true)
  expect(isValid({ messages: Array(49).fill(message) })).toBe(false)
  expect(isValid({ messages: [message], tools: Array(17).fill(tool) })).toBe(false)
  expect(isValid({ messages: [{ ...message, images: ['AA', 'AA'] }] })).toBe(false)
  expect(localProbeSchema.safeParse({ settings: {}, token: '' }).success).toBe(true)
  expect(localProbeSchema.safeParse({ settings: {}, token: 'a b' }).success).toBe(false)
})

test('a spoken text gets typed digits and single blanks', () => {
  expect(normalizeTranscript('  ٣۰  يوم\n')).toBe('30 يوم')
})
