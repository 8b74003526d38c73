import { expect, test } from 'vitest'
import { readFrontMatterShareToken, upsertFrontMatterShareToken } from './shareToken'

test.each([
  ['---\nshare_token: "a\\"b" c"\n---', 'a"b'],
  ["---\nshare_token: 'a # b'\n---", 'a # b'],
  ['---\rshare_token: a#b # mine\rshare_token: second\r---\r', 'a#b'],
  ['\n---\nshare_token: a\n---', ''],
  ['---\nshare_token: a\n', ''],
])('the token of %j is %j', (text, token) => {
  expect(readFrontMatterShareToken(text)).toBe(token)
})

test.each([
  ['# A\r\nB\n', '---\r\nshare_token: abc\r\n---\r\n\r\n# A\r\nB\n'],
  ['---\nopen', '---\nshare_token: abc\n---\n\n---\nopen'],
  ['---\ra: 1\r---\rshare_token: x', '---\ra: 1\rshare_token: abc\r---\rshare_token: x'],
  ['---\n  share_token :  "x # y"   # mine\r\n---', '---\n  share_token :  abc # mine\r\n---'],
  ['---\nshare_token: "abc"\n---', '---\nshare_token: "abc"\n---'],
])('%j takes the token and keeps every other byte', (text, written) => {
  expect(upsertFrontMatterShareToken(text, ' abc ')).toBe(written)
})
