import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { pathExistsAsync, readJsonFileAsync } from './fileProbes'

test.each([
  ['nothing', null, null],
  ['an empty file', '', null],
  ['half a value', '{"a":', null],
  ['a value', '{"a":1}', { a: 1 }],
])('%s is read for what it is', async (_, text, value) => {
  const file = join(temporaryFolder(), 'state.json')
  if (text !== null) writeFileSync(file, text)
  expect(await pathExistsAsync(file)).toBe(text !== null)
  expect(await readJsonFileAsync(file)).toEqual(value)
})
