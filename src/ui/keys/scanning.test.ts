import { expect, test } from 'vitest'
import { createKeyBurst } from './keyBurst'
import { createScanReader } from './useBarcodeScanner'

type Press = { key: string; code: string; shiftKey: boolean; timeStamp: number; repeat: boolean }

/** "1 2 3 +60 4 Enter": keys 10 ms apart, with longer pauses where written. Letters come as an Arabic layout gives them. */
function presses(keys: string): Press[] {
  let timeStamp = 1000
  return keys.split(' ').flatMap((name) => {
    if (name.startsWith('+')) {
      timeStamp += Number(name) - 10
      return []
    }
    timeStamp += 10
    const isLetter = /^[a-z]$/i.test(name)
    const code = /^\d$/.test(name) ? `Digit${name}` : isLetter ? `Key${name.toUpperCase()}` : name
    return [{ key: isLetter ? 'ش' : name, code, shiftKey: isLetter && name < 'a', timeStamp, repeat: false }]
  })
}

test.each([
  { name: 'a code', keys: '1 2 3 4 5 6 Enter', code: '123456' },
  { name: 'letters by their place on the keyboard', keys: 'Shift A b Minus 1 2 3 NumpadEnter Enter', code: 'Ab-123' },
  { name: 'nothing of a code broken by a pause', keys: '1 2 3 +60 4 5 6 Enter', code: null },
  { name: 'nothing when Enter comes late', keys: '1 2 3 4 5 6 +60 Enter', code: null },
  { name: 'nothing of a short code', keys: '1 2 3 4 5 Enter', code: null },
])('a scanner delivers $name', ({ keys, code }) => expect(presses(keys).map(createScanReader(6)).at(-1)).toBe(code))

test.each([
  { name: 'after a code', keys: '1 2 3 Enter', byScanner: true },
  { name: 'pressed by a person', keys: '1 2 3 +200 Enter', byScanner: false },
  { name: 'after two quick keys', keys: '1 2 Enter', byScanner: false },
  { name: 'after the arrow keys', keys: 'ArrowDown ArrowDown ArrowDown Enter', byScanner: false },
])('an Enter $name is the scanner’s: $byScanner', ({ keys, byScanner }) =>
  expect(presses(keys).map(createKeyBurst()).at(-1)).toBe(byScanner),
)

test('a key held down is no scanner', () => {
  const held = presses('1 1 1 1 1 Enter').map((press) => ({ ...press, repeat: press.key === '1' }))
  expect(held.map(createKeyBurst()).at(-1)).toBe(false)
})
