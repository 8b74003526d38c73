import { appendFileSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import {
  appendJsonLines,
  appendJsonLinesSync,
  type ReadPosition,
  readJsonLinesFile,
  readNewLines,
  repairTornTail,
} from './jsonLinesFile'
import { writeFileAtomic } from './writeFileAtomic'

function fileWith(text?: string) {
  const file = join(temporaryFolder(), 'log.jsonl')
  if (text !== undefined) writeFileSync(file, text)
  return file
}

test.each([appendJsonLines, appendJsonLinesSync])('a torn line costs no later record (%#)', async append => {
  const file = join(temporaryFolder(), 'new/log.jsonl')
  await append(file, [{ n: 1 }])
  appendFileSync(file, '{"n":')
  await append(file, [{ n: 2 }, { n: 3 }])
  expect(readFileSync(file, 'utf8')).toBe('{"n":1}\n{"n":\n{"n":2}\n{"n":3}\n')
  expect(await readJsonLinesFile(file)).toEqual([{ n: 1 }, { n: 2 }, { n: 3 }])
})

test('a tail holds whole lines only, and only a missing file is empty', async () => {
  const file = fileWith('{"n":1}\nx{"n":2}\n{"n":3}\n')
  for (const tailBytes of [8, 16]) expect(await readJsonLinesFile(file, { tailBytes })).toEqual([{ n: 3 }])
  expect(await readJsonLinesFile(file, { tailBytes: 7 })).toEqual([])
  expect(await readJsonLinesFile(fileWith())).toEqual([])
  await expect(readJsonLinesFile(dirname(file))).rejects.toThrow('EISDIR')
})

test.each([
  ['{"é":1}\n{"n":', '{"é":1}\n'],
  ['{"é":1}\n{"n":2}', '{"é":1}\n{"n":2}\n'],
  ['{"n":1}\n', '{"n":1}\n'],
])('%j is repaired to %j', async (before, after) => {
  const file = fileWith(before)
  await repairTornTail(file)
  expect(readFileSync(file, 'utf8')).toBe(after)
})

test('a reader gets each line once: of a late file, a line in two writes, a replaced file', async () => {
  const file = fileWith()
  let after: ReadPosition | undefined
  async function news() {
    const { text, position } = await readNewLines(file, after)
    after = position
    return text
  }
  expect(await news()).toBe('')
  appendFileSync(file, '{"n":1}\n{"n"')
  expect(await news()).toBe('{"n":1}\n')
  appendFileSync(file, ':2}\n')
  expect(await news()).toBe('{"n":2}\n')
  await writeFileAtomic(file, '{"n":3}\n{"n":4}\n{"n":5}\n')
  expect(await news()).toBe('{"n":3}\n{"n":4}\n{"n":5}\n')
})
