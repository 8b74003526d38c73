import fs from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { instrumentMainProcessBlockers } from './blockers'

test('a slow call is logged once with its call site, and its outcome stays its own', () => {
  const file = join(temporaryFolder(), 'notes')
  const logTelemetry = vi.fn()
  let [time, takesMs] = [0, 249]
  const stop = instrumentMainProcessBlockers(logTelemetry, () => (time += takesMs))
  try {
    fs.writeFileSync(file, 'a')
    takesMs = 250
    fs.appendFileSync(file, 'b')
    expect(fs.readFileSync(Buffer.from(file), 'utf8')).toBe('ab')
    expect(() => fs.statSync(`${file}-gone`)).toThrow('ENOENT')
  } finally {
    stop()
  }
  const stack = expect.stringMatching(/^at [^|]*blockers\.test\.ts/)
  expect(logTelemetry.mock.calls).toEqual([
    ['main_block_source', { api: 'appendFileSync', blockedMs: 250, target: file, stack }],
    ['main_block_source', { api: 'readFileSync', blockedMs: 250, target: '', stack }],
    ['main_block_source', { api: 'statSync', blockedMs: 250, target: `${file}-gone`, stack }],
  ])
})
