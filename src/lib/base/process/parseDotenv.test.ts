import { expect, test } from 'vitest'
import { parseDotenv } from './parseDotenv'

test('reads keys and values, and nothing cleverer', () => {
  const raw = `
    # a comment
    KEY = "quoted value"\r
    URL=https://host/?a=b # stays
    HALF='open
    export SHELLISH=1
    EMPTY=
    =no key
    no value
    TWICE=first
    TWICE=second`
  expect(parseDotenv(raw)).toEqual({
    KEY: 'quoted value',
    URL: 'https://host/?a=b # stays',
    HALF: 'open',
    'export SHELLISH': '1',
    EMPTY: '',
    TWICE: 'second',
  })
})
