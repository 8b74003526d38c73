import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createLaunchTrace } from './launchTrace'

test('a module that fails while loading is the last one in the trace', async () => {
  const path = join(temporaryFolder(), 'trace')
  const { writeLaunchTrace, tracedImport } = createLaunchTrace({ path, isPackaged: true })
  expect(await tracedImport('whole', './lib/whole', async () => 'its exports')).toBe('its exports')
  writeLaunchTrace('has no JSON form', { size: 1n })
  const failing = tracedImport('broken', './lib/broken', () => Promise.reject(new Error('no such export')))
  await expect(failing).rejects.toThrow('no such export')

  const lines = readFileSync(path, 'utf8').trim().split('\n')
  const common = {
    ts: expect.stringMatching(/^\d{4}-.*T.*Z$/),
    pid: process.pid,
    isPackaged: true,
    argv: process.argv,
  }
  expect(lines.map(line => JSON.parse(line))).toEqual([
    { ...common, event: 'require-before', details: { label: 'whole', specifier: './lib/whole' } },
    { ...common, event: 'require-after', details: { label: 'whole', specifier: './lib/whole' } },
    { ...common, event: 'require-before', details: { label: 'broken', specifier: './lib/broken' } },
  ])
})
