import { expect, test } from 'vitest'
import { escapeAppleScriptString } from './appleScript'
import { clampInteger } from './clampInteger'
import { safeIdentifier, safeTaskCommandId } from './identifiers'
import { cutStart, cutText, ellipsize, ellipsizeStart, truncate, truncateUtf8 } from './plainText'
import { isHttpUrl, validateExternalUrl } from './webAddress'

test.each([
  ['thread-1.json', 'thread-1.json'],
  [' A_b-9 ', 'A_b-9'],
  ['x'.repeat(130), 'x'.repeat(120)],
  ['..secret', ''],
  ['.hidden', ''],
  ['a/b', ''],
  ['a\\b', ''],
  ['a\0b', ''],
  ['ünal', ''],
  [7, ''],
])('an id becomes part of a file name only when it is safe there: %j', (value, id) => {
  expect(safeIdentifier(value)).toBe(id)
})

test.each([
  [' T-12:a ', { ok: true, id: 'T-12:a' }],
  ['--force', { ok: false, error: 'invalid task id' }],
  ['a b', { ok: false, error: 'invalid task id' }],
  ['x'.repeat(97), { ok: false, error: 'invalid task id' }],
  [undefined, { ok: false, error: 'task id required' }],
])('a task id becomes an argument only when it cannot be an option: %j', (value, answer) => {
  expect(safeTaskCommandId(value)).toEqual(answer)
})

test.each([
  ['https://example.com/a b', true, null],
  ['http://example.com', true, 'http://example.com/'],
  ['mailto:ada@example.com', false, 'mailto:ada@example.com'],
  ['ftp://example.com', false, null],
  ['file:///etc/passwd', false, null],
  ['example.com', false, null],
  [`https://example.com/${'x'.repeat(8192)}`, true, null],
])('addresses: %s', (address, http, external) => {
  expect([isHttpUrl(address), validateExternalUrl(address)]).toEqual([http, external])
})

test.each([
  ['say "hi"\r\n\tand\u2028go\\', 'say \\"hi\\" \tand go\\\\'],
  [`${'x'.repeat(239)}""`, `${'x'.repeat(239)}\\"`],
  [undefined, ''],
])('text inside an AppleScript string stays inside it: %j', (value, escaped) => {
  expect(escapeAppleScriptString(value)).toBe(escaped)
})

test.each([
  ['55.5', 0, 100, 56],
  [150, 0, 100, 100],
  [-3.2, -50, 50, -3],
  ['loud', 0, 100, 700],
])('%j between %i and %i is %i', (value, minimum, maximum, number) => {
  expect(clampInteger(value, minimum, maximum, 700)).toBe(number)
})

test.each(Object.entries({ cutText, cutStart, ellipsize, ellipsizeStart, truncate, truncateUtf8 }))(
  '%s leaves no half emoji',
  (_, cut) => {
    for (const limit of [10, 11]) expect(() => encodeURI(cut('🌱'.repeat(9), limit))).not.toThrow()
  },
)
