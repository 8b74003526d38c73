import { expect, test } from 'vitest'
import { isForPerson } from './handOn'
import { HOST_APP } from './hostApp'

test.each([
  ['https://example.com/', true, true],
  ['https://example.com/', false, true],
  ['file:///Users/ann/page.html', false, true],
  ['chrome://newtab/', true, true],
  ['chrome://newtab/', false, false],
  [HOST_APP, true, false],
])(
  '%s, with windows that host their pages: %s, is for the person’s browser: %s',
  (url, isHosting, answer) => {
    expect(isForPerson(url, isHosting)).toBe(answer)
  },
)
