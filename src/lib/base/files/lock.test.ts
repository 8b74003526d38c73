import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'esbuild'
import { describe, expect, test } from 'vitest'
import { startBound } from '../../../../test/support/boundProcess'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { acquireLock, type Holder, holderHasDied, type Lock, withLock } from './lock'

const isOld = ({ ageMs }: Holder) => ageMs > 600_000
const makeOld = (path: string) => utimesSync(path, 1, 1)

describe.each([
  ['a file', undefined],
  ['a folder', 'owner.json'],
])('a lock that is %s', (_, recordFile) => {
  function setUp() {
    const folder = join(temporaryFolder(), 'state')
    const path = join(folder, 'work.lock')
    const take = (name: string) => acquireLock(path, { isStale: isOld, record: { name }, recordFile })
    const record = () => JSON.parse(readFileSync(join(path, recordFile ?? ''), 'utf8'))
    return { folder, path, take, record }
  }

  test('is refused with the latest record of its holder, and leaves nothing behind', async () => {
    const { folder, path, take } = setUp()
    const lock = (await take('first')) as Lock
    expect(await take('second')).toEqual({ acquired: false, heldBy: { name: 'first' } })
    expect(await lock.renew({ name: 'first', beat: 1 })).toBe(true)
    expect(await take('second')).toEqual({ acquired: false, heldBy: { name: 'first', beat: 1 } })
    await lock.release()
    expect(readdirSync(folder)).toEqual([])
    ;((await take('third')) as Lock).releaseSync()
    expect(existsSync(path)).toBe(false)
  })

  test('goes to exactly one of many when stale, and its former holder can no longer touch it', async () => {
    const { path, take, record } = setUp()
    const former = (await take('former')) as Lock
    makeOld(path)
    const tries = await Promise.all(Array.from({ length: 12 }, (_, n) => take(`taker ${n}`)))
    expect(tries.filter(({ acquired }) => acquired)).toHaveLength(1)
    expect(await former.renew()).toBe(false)
    await former.release()
    expect(record()).toEqual({ name: `taker ${tries.findIndex(({ acquired }) => acquired)}` })
  })
})

test('a process that died in the middle of a takeover blocks nobody, and failed work releases', async () => {
  const folder = temporaryFolder()
  const path = join(folder, 'work.lock')
  const dead = JSON.stringify({ pid: spawnSync('true').pid })
  for (const file of [path, `${path}.guard`]) writeFileSync(file, dead)
  const failing = withLock(path, { isStale: holderHasDied }, () => Promise.reject(new Error('no luck')))
  await expect(failing).rejects.toThrow('no luck')
  expect(readdirSync(folder)).toEqual([])
})

test('processes that are killed while they hold the lock never share it', async () => {
  const folder = temporaryFolder()
  const [program, counter] = [join(folder, 'count.mjs'), join(folder, 'counter')]
  const entryPoints = ['test/support/lockingProcess.ts']
  await build({ entryPoints, outfile: program, bundle: true, platform: 'node', format: 'esm' })
  writeFileSync(counter, '0')
  const start = () =>
    startBound(process.execPath, [program, `${counter}.lock`, counter], { stdio: 'inherit' })
  await Promise.all(Array.from({ length: 6 }, () => once(start(), 'exit')))
  expect(readFileSync(counter, 'utf8')).toBe('18')
})
