import { expect, onTestFinished, test, vi } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { CloudFolderSyncResult } from '../../../types'
import { createCloudFolderAuto } from './cloudFolderAuto'
import { watchFolder } from './watchFolder'

async function started() {
  vi.useFakeTimers({ now: 0 })
  onTestFinished(() => void vi.useRealTimers())
  const linked = [{ id: 'p1', root: '/a', computerId: 'personal', remoteDir: 'projects/a' }]
  const world = { linked, hasChanges: false, isAwake: false, result: { ok: true } as CloudFolderSyncResult }
  const watches = new Set<() => void>()
  /** The times of the syncs, in seconds. */
  const syncs: number[] = []
  const auto = createCloudFolderAuto({
    listLinked: async () => world.linked,
    hasChanges: async () => world.hasChanges,
    isAwake: async () => world.isAwake,
    async syncProject() {
      syncs.push(Date.now() / 1000)
      return world.result
    },
    watch(_, onChange) {
      watches.add(onChange)
      return () => watches.delete(onChange)
    },
  })
  await auto.start()
  function edit() {
    world.hasChanges = true
    for (const tell of watches) tell()
  }
  const until = (second: number) => vi.advanceTimersByTimeAsync(second * 1000 - Date.now())
  return { auto, world, watches, syncs, edit, until }
}

test('a sleeping computer is woken only for edits, once they have stopped', async () => {
  const { auto, world, watches, syncs, edit, until } = await started()
  await until(700)
  edit()
  await until(710)
  edit()
  await until(800)
  Object.assign(world, { hasChanges: false, isAwake: true })
  await until(1300)
  world.linked = []
  await auto.refresh()
  await until(5000)
  expect([syncs, watches.size]).toEqual([[725, 1200], 0])
})

test.each([
  [{ ok: false }, [20, 50, 110, 230, 470, 950]],
  [{ ok: false, needsConfirm: 'deletes' }, [20]],
  [{ ok: false, needsComputer: true }, [20]],
])('after %j it tries at %j, then waits for a sync by hand', async (result, times) => {
  const { auto, world, syncs, edit, until } = await started()
  Object.assign(world, { hasChanges: true, result })
  await until(5000)
  auto.resume('p1')
  edit()
  await until(5020)
  expect(syncs).toEqual([...times, 5015])
})

test('edits are noticed in folders made later, and in kept files', async () => {
  const root = temporaryFolder()
  const kept = '.nuvro-cloud/revisions-v1/1/original'
  writeTree(root, { [kept]: '' })
  const onChange = vi.fn()
  onTestFinished(watchFolder(root, onChange, process.platform))
  for (const path of ['a', 'new/deep/b', 'new/deep/b', kept]) {
    onChange.mockClear()
    await vi.waitFor(() => {
      if (onChange.mock.calls.length === 0) writeTree(root, { [path]: 'edit' })
      expect(onChange).toHaveBeenCalled()
    }, 10_000)
  }
})
