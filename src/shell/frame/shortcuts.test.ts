import { expect, test } from 'vitest'
import { shortcutKey } from './shortcuts'

const press = { key: '', code: '', ctrlKey: false, metaKey: false, shiftKey: false, altKey: false }

test.each([
  { name: 'an Arabic layout', event: { key: 'ن', code: 'KeyK', ctrlKey: true }, text: 'ctrl+k' },
  { name: 'a shifted digit', event: { key: '!', code: 'Digit1', ctrlKey: true, shiftKey: true }, text: 'ctrl+shift+1' },
  { name: 'a named key', event: { key: 'Escape', code: 'Escape' }, text: 'escape' },
])('$name: $text', ({ event, text }) => expect(shortcutKey({ ...press, ...event })).toBe(text))
