import { appendFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeMac } from '../../../../test/fakes/mac/fakeMac'
import { fakeHomePlayer } from '../../../../test/support/homePlayerAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { inspectLocalHardware, localHomeFit, localModelCompatibility } from './localModelCatalog'
import { createUvRuntime } from './uvRuntime'

const GIB = 1024 ** 3

test.each([
  [{}, [], 0],
  [{ totalMemoryBytes: 8 * GIB }, [], 1],
  [
    { totalMemoryBytes: 8 * GIB - 1, freeDiskBytes: 5 * GIB - 1 },
    ['insufficient_memory', 'insufficient_disk'],
    0,
  ],
  [{ totalMemoryBytes: null, freeDiskBytes: null }, ['memory_unknown', 'disk_unknown'], 0],
  [{ arch: 'x64' }, ['unsupported_chip'], 0],
  [{ chip: 'AppleX' }, ['unsupported_chip'], 0],
])('a Mac with %o is refused for %o', async (change, codes, warningCount) => {
  const folder = temporaryFolder()
  const found = await inspectLocalHardware(fakeMac().machine, join(folder, 'not/yet'))
  expect(found.storagePath).toBe(folder)
  const { reasons, warnings } = localModelCompatibility({
    ...found,
    totalMemoryBytes: 16 * GIB,
    freeDiskBytes: 5 * GIB,
    ...change,
  })
  expect([reasons.map(({ code }) => code), warnings.length]).toEqual([codes, warningCount])
})

test('the model has to fit on both disks that it is spread over', async () => {
  const free: Record<string, number> = { runtime: 9 * GIB, hub: 9 * GIB }
  const codes = async (change = {}) => {
    const { compatible, reasons } = await localHomeFit(
      fakeMac().machine,
      Object.keys(free),
      async (machine, storagePath) => ({
        ...(await inspectLocalHardware(machine, storagePath)),
        totalMemoryBytes: 8 * GIB,
        freeDiskBytes: free[storagePath]!,
        ...change,
      }),
    )
    return [compatible, reasons.map(({ code }) => code)]
  }
  expect(await codes()).toEqual([true, []])
  free.hub = GIB
  expect(await codes({ chip: 'Intel' })).toEqual([false, ['unsupported_chip', 'insufficient_disk']])
})

test('uv is kept only when it is the pinned one, and fetched again when it has changed', async () => {
  const { env, downloads, behave, calls } = await fakeHomePlayer()
  const runtimeDir = temporaryFolder()
  const needs = {
    runtimeDir,
    machine: fakeMac().machine,
    url: env.TARQUEN_UV_URL,
    sha256: env.TARQUEN_UV_SHA256,
  }
  await expect(createUvRuntime({ ...needs, sha256: '' }).ensure()).rejects.toMatchObject({
    code: 'UV_CHECKSUM',
  })
  await expect(createUvRuntime({ ...needs, url: `${needs.url}x` }).ensure()).rejects.toThrow(
    'could not download',
  )
  expect(calls()).toEqual([])

  const uv = createUvRuntime(needs)
  behave({ uvVersion: 'uv 0.12.230 (other)' })
  await expect(uv.ensure()).rejects.toThrow('The setup tool is the wrong version (uv 0.12.230 (other)).')
  expect(readdirSync(runtimeDir)).toEqual([])

  behave({})
  downloads.length = 0
  await Promise.all([uv.ensure(), uv.ensure()])
  await uv.ensure()
  expect(downloads).toHaveLength(1)
  appendFileSync(uv.target, '# changed')
  await uv.ensure()
  expect([downloads.length, await uv.installedOk()]).toEqual([2, true])
})
