import { expect, test } from 'vitest'
import { sanitizeJsonText } from './sanitizeJsonText'

test.each([
  ['a\ud83db', 'a\ufffdb'],
  ['\ude00 at the start', '\ufffd at the start'],
  ['whole 😀', 'whole 😀'],
  [undefined, ''],
])('text that leaves the process has no half characters: %j', (value, text) => {
  expect(sanitizeJsonText(value)).toBe(text)
})
