import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFolderWatch } from './folderWatch'
import { localSource } from './source'

test('a burst of the feed’s files is one notice, also in a folder that comes later', async () => {
  const root = temporaryFolder()
  const write = (...names: string[]) =>
    writeTree(join(root, '.nuvro/state'), Object.fromEntries(names.map(name => [name, '{}'])))
  write('other.json')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { watch, unwatch } = createFolderWatch({
    resolveRoot: async path => path,
    folderSoon: (_root, isThere) => isThere(),
    logTelemetry() {},
  })
  const changed = vi.fn()
  await watch(1, localSource(root), changed)

  const noticed = async () => {
    while (vi.getTimerCount() === 0) await pause(10)
  }
  write('notes.txt')
  await pause(100)
  expect(vi.getTimerCount()).toBe(0)

  for (const [at, names] of [
    ['tasks.projection.json', 'feed-state.json'],
    ['feed/a.json'],
    ['feed/b.json'],
  ].entries()) {
    write(...names)
    await noticed()
    vi.advanceTimersByTime(750)
    expect(changed).toHaveBeenCalledTimes(at + 1)
  }

  write('feed/c.json')
  await noticed()
  unwatch(1)
  expect(vi.getTimerCount()).toBe(0)
})
