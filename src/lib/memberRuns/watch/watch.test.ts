import { utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { writeJsonAtomic } from '../../base/files/strictJson'
import { createNotificationCenter } from '../../notifications/notificationCenter'
import { memberLoopFilePath, projectMemberLoopsStatePath } from '../loopFiles'
import { createTeammateStallWatch } from './stallWatch'
import { createMemberTickWatcher, type TickWatcherNeeds } from './tickWatcher'

async function watchedMember() {
  const root = join(temporaryFolder(), 'project')
  const latest = memberLoopFilePath(root, 'ada', 'latest')
  const onReceipt = vi.fn<TickWatcherNeeds['onReceipt']>(async () => {})
  const { watch, pollNow } = createMemberTickWatcher({ onReceipt })
  let second = 0
  async function finishTick(record: object | string) {
    if (typeof record === 'string') writeFileSync(latest, record)
    else await writeJsonAtomic(latest, record)
    utimesSync(latest, ++second, second)
  }
  await finishTick({ status: 'old' })
  watch({ root, slug: 'ada', initialMtimeMs: 1000 })
  return {
    root,
    onReceipt,
    pollNow,
    finishTick,
    told: () => onReceipt.mock.calls.map(([tick]) => tick.receipt),
  }
}

test('a tick is handed on once: when it is new, whole, and was taken', async () => {
  const { onReceipt, pollNow, finishTick, told } = await watchedMember()
  await pollNow()
  await finishTick('{"status":')
  await pollNow()
  expect(told()).toEqual([])

  await finishTick({ status: 'new' })
  onReceipt.mockRejectedValueOnce(new Error('The disk is full.'))
  await pollNow()
  await Promise.all([pollNow(), pollNow()])
  await pollNow()
  expect(told()).toEqual([{ status: 'new' }, { status: 'new' }])
})

test.each<[object, string]>([
  [{ tick_receipts: ['gone.json', 'runs/a.json', ''] }, 'receipt'],
  [{ receiptPath: 'runs/a.json' }, 'receipt'],
  [{ schema: 'nuvro.member_operate.v1', receipt_path: 'runs/a.json' }, 'latest'],
  [{ tick_receipts: ['../outside.json'] }, 'latest'],
  [{ receipt_path: 'gone.json' }, 'latest'],
])('of a latest file with %j, the %s is handed on', async (pointer, from) => {
  const { root, pollNow, finishTick, told } = await watchedMember()
  for (const path of ['runs/a.json', '../outside.json'])
    await writeJsonAtomic(join(root, path), { from: 'receipt' })
  await finishTick({ ...pointer, from: 'latest' })
  await pollNow()
  expect(told()).toMatchObject([
    { from, ...(from === 'receipt' && { receipt_path: join(root, 'runs/a.json') }) },
  ])
})

async function stallWatchFrom(lastRun: Date, startedAt = lastRun, root = temporaryFolder()) {
  const lastTickAt = lastRun.toISOString()
  const members = {
    'qa-bot': { on: true, lastTickAt },
    resting: { on: false, lastTickAt },
    fresh: { on: true },
  }
  await writeJsonAtomic(projectMemberLoopsStatePath(root), { members })
  const clock = { wall: startedAt.getTime(), steady: 0 }
  const now = () => clock.wall
  const center = createNotificationCenter({ journalPath: join(root, 'notices.jsonl'), now })
  const watch = createTeammateStallWatch({
    center,
    projectRoots: async () => [root],
    now,
    monotonic: () => clock.steady,
  })
  return {
    root,
    clock,
    async toldAfter(awakeMinutes: number) {
      for (let sample = 0; sample < awakeMinutes * 2; sample++) {
        watch.sample()
        clock.wall += 30_000
        clock.steady += 30_000
      }
      await watch.check()
      return center.list().map(({ title }) => title)
    },
  }
}

const AFTERNOON = new Date(2026, 2, 2, 15, 7)

test('a stall is told after two and a half intervals, and once, also across a restart', async () => {
  const { root, toldAfter } = await stallWatchFrom(AFTERNOON)
  const told = ['Qa Bot has not run since 3:07 PM']
  expect(await toldAfter(37.5)).toEqual([])
  expect(await toldAfter(0.5)).toEqual(told)
  expect(await toldAfter(60)).toEqual(told)
  const restarted = await stallWatchFrom(AFTERNOON, new Date(2026, 2, 3), root)
  expect(await restarted.toldAfter(60)).toEqual(told)
})

test('a member whose launch agent does the work has not stalled', async () => {
  const { root, toldAfter } = await stallWatchFrom(AFTERNOON)
  const latest = memberLoopFilePath(root, 'qa-bot', 'latest')
  await writeJsonAtomic(latest, {})
  const ranAt = new Date(+AFTERNOON + 30 * 60_000)
  utimesSync(latest, ranAt, ranAt)
  expect(await toldAfter(41)).toEqual([])
  expect(await toldAfter(30)).toEqual(['Qa Bot has not run since 3:37 PM'])
})

test.each([
  ['stands still', 0],
  ['runs on', 7_200_000],
])(
  'neither sleep, in which the steady clock %s, nor the time before the start counts',
  async (_, steadyMs) => {
    const { clock, toldAfter } = await stallWatchFrom(AFTERNOON, new Date(2026, 2, 3))
    expect(await toldAfter(1)).toEqual([])
    clock.wall += 7_200_000
    clock.steady += steadyMs
    expect(await toldAfter(35)).toEqual([])
    expect(await toldAfter(2)).toEqual(['Qa Bot has not run since Mar 2, 3:07 PM'])
  },
)
