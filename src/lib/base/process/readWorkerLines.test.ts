import { Readable } from 'node:stream'
import { finished } from 'node:stream/promises'
import { expect, test } from 'vitest'
import { LONGEST_WORKER_LINE, readWorkerLines } from './readWorkerLines'

const longest = 'x'.repeat(LONGEST_WORKER_LINE)

test.each([
  ['lines across chunks', ['a\r', '\n\nb', 'c'], [1, 0, 2]],
  ['no empty last line', ['a\n'], [1]],
  ['the longest line', [longest, '\n'], [LONGEST_WORKER_LINE]],
  ['longer ones', [longest, 'x', 'x\nb\n', longest, 'x'], ['too long', 1, 'too long']],
])('%s', async (_, chunks, expected) => {
  const stream = Readable.from(chunks)
  const lengths: unknown[] = []
  readWorkerLines(
    stream,
    line => lengths.push(line.length),
    () => lengths.push('too long'),
  )
  await finished(stream)
  expect(lengths).toEqual(expected)
})
