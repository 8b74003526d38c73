import { once } from 'node:events'
import { watch as watchFolder } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFolderWatch } from './folderWatch'
import { localSource } from './source'

test('a burst of the feed’s files is one notice, also in a folder that comes later', async () => {
  const root = temporaryFolder()
  const state = join(root, '.nuvro/state')
  const write = (...names: string[]) => writeTree(state, Object.fromEntries(names.map(name => [name, '{}'])))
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
  onTestFinished(() => void unwatch(1))

  /** Answers once the watch has heard of all these files: a folder tells of its files in order. */
  async function writeAndTell(...names: string[]): Promise<void> {
    const last = `last${crypto.randomUUID()}`
    const events = watchFolder(state)
    write(...names)
    write(last)
    while ((await once(events, 'change'))[1] !== last);
    events.close()
  }
  await writeAndTell('notes.txt')
  expect(vi.getTimerCount()).toBe(0)

  for (const [at, names] of [
    ['tasks.projection.json', 'feed-state.json'],
    ['feed/a.json'],
    ['feed/b.json'],
  ].entries()) {
    await writeAndTell(...names)
    vi.advanceTimersByTime(750)
    expect(changed).toHaveBeenCalledTimes(at + 1)
  }

  await writeAndTell('feed/c.json')
  expect(vi.getTimerCount()).toBe(1)
  unwatch(1)
  expect(vi.getTimerCount()).toBe(0)
})
