import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import type { RunningLoop } from '../teamHub/loopState'
import { runNotificationCatchup } from './launchCatchup'
import type { NoticeInput } from './notice'
import { createNotificationCenter } from './notificationCenter'
import { createNotificationSources } from './notificationSources'

function listener() {
  const notices: string[] = []
  const emit = vi.fn(async ({ title, body }: NoticeInput) => {
    notices.push(body ? `${title}: ${body}` : title)
    return { ok: true as const, id: '', title }
  })
  return { notices, center: { emit, markReadWhere: async () => ({ ok: true, cleared: 0 }) } }
}

test('only a rise of the inbox is news', async () => {
  const { notices, center } = listener()
  const sources = createNotificationSources(center)
  for (const total of [10, 12, 12, 11, 12]) {
    await sources.noteInboxSnapshot({ ok: true, view: 'inbox', total })
    await sources.noteInboxSnapshot({ ok: true, view: 'unread', total: 50 })
    await sources.noteInboxSnapshot({ ok: true, view: 'inbox', total: 50, isSearch: true })
  }
  expect(notices).toEqual(['2 new emails', '1 new email'])
})

test('replies and failed ticks are told once, however often they are read', async () => {
  const { notices, center } = listener()
  const sources = createNotificationSources(center)
  for (const replyAt of ['9:00', '9:00', '9:30']) {
    await sources.noteCrmDeskToday({
      replies: [{ id: 1, name: 'Ann', replyAt }, { id: 2 }, { name: 'No id' }],
    })
    await sources.noteMemberTickReceipt({ slug: 'bo', receipt: { ok: false, receipt_path: '/a' } })
    await sources.noteMemberTickReceipt({ slug: 'bo', receipt: { ok: true, receipt_path: '/b' } })
    await sources.noteMemberTickReceipt({
      slug: 'bo',
      receipt: { ok: false, status: 'stopped', receipt_path: '/c' },
    })
  }
  expect(notices).toEqual(['Ann replied', 'Someone replied', 'bo loop tick failed', 'Ann replied'])
})

test('notices that the person before has left are put away at the start', async () => {
  const journalPath = join(temporaryFolder(), 'notices.jsonl')
  async function start(person: string) {
    const center = createNotificationCenter({ journalPath })
    const othersProjects = async () => (person === 'ann' ? [] : ['acme'])
    const sources = createNotificationSources(center, Date.now, async () => person, othersProjects)
    await sources.forgetOthers()
    return { ...sources, emit: center.emit, titles: () => center.unread().map(({ title }) => title) }
  }
  const ann = await start('ann')
  await ann.noteCrmDeskToday({ replies: [{ id: 1, name: 'Amara' }] })
  await ann.emit({ title: 'Prices finished', action: { view: 'thread', projectId: 'acme' } })
  expect((await start('ann')).titles().sort()).toEqual(['Amara replied', 'Prices finished'])
  expect((await start('ben')).titles()).toEqual([])
})

test('the next person hears nothing of the mail, contacts and events of the one before', async () => {
  let now = Date.now()
  const center = createNotificationCenter({ journalPath: join(temporaryFolder(), 'notices.jsonl') })
  const sources = createNotificationSources(center, () => now)
  await sources.noteInboxSnapshot({ ok: true, view: 'inbox', total: 1 })
  await sources.noteCrmDeskToday({ replies: [{ id: 1, name: 'Amara' }] })
  await sources.noteCalendarSnapshot({ ok: true, events: [{ summary: 'Doctor', start: now + 1_000_000 }] })
  await sources.noteMissionRunExit({ missionId: 'm', code: 0 })

  await sources.forgetPerson()
  await sources.noteInboxSnapshot({ ok: true, view: 'inbox', total: 9 })
  now += 500_000
  vi.useFakeTimers({ toFake: ['setInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  sources.startSoonSweep()
  vi.advanceTimersToNextTimer()
  await sources.noteMissionRunExit({ missionId: 'n', code: 0 })
  expect(center.unread().map(({ title }) => title)).toEqual(['Mission m finished', 'Mission n finished'])
})

test('an event is told once when it is a quarter of an hour away', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { notices, center } = listener()
  const sources = createNotificationSources(center)
  const event = (summary: string, ms: number) => ({ summary, start: new Date(Date.now() + ms).toISOString() })
  sources.startSoonSweep()
  const events = [
    event('Soon', 900_000),
    event('Later', 900_001),
    event('Begun', 0),
    { ...event('Day', 5), allDay: true },
  ]
  await sources.noteCalendarSnapshot({ ok: true, events })
  expect(notices).toEqual(['Soon: In 15 minutes.'])
  await vi.advanceTimersByTimeAsync(600_000)
  expect(notices).toEqual(['Soon: In 15 minutes.', 'Later: In 10 minutes.'])
})

test.each([
  [{ code: 0 }, ['Mission m finished']],
  [{ code: 0, failure: 'no proof' }, ['Mission m failed: no proof']],
  [{ signal: 'SIGTERM' }, []],
  [{ signal: 'SIGKILL' }, ['Mission m failed: Exited SIGKILL.']],
  [{}, ['Mission m failed: Exited code ?.']],
])('a mission that ends with %o', async (exit, expected) => {
  const { notices, center } = listener()
  await createNotificationSources(center).noteMissionRunExit({ missionId: 'm', ...exit })
  expect(notices).toEqual(expected)
})

test('what failed while the application was closed is told at one launch, or at the next when that fails', async () => {
  const { notices, center } = listener()
  const root = temporaryFolder()
  mkdirSync(join(root, 'nuvro/runs'), { recursive: true })
  for (const [n, text] of ['{"ok":false,"gate":"build"}', '{"ok":true}', '{"ok":fa'].entries())
    writeFileSync(join(root, `nuvro/runs/health-tick-${n}.json`), text)
  const launch = (pid: number) =>
    runNotificationCatchup({
      center,
      watermarkPath: join(root, 'data/notification-catchup.json'),
      projectRoots: async () => [join(root, 'gone'), root],
      loopStateAfterResume: async () => ({ on: true, pid }) as RunningLoop,
    })
  center.emit.mockRejectedValueOnce(new Error('The disk is full.'))
  expect(await launch(process.pid)).toMatchObject({ scanned: 1, emitted: 0 })
  await launch(process.pid)
  await launch(0)
  await launch(0)
  expect(notices).toEqual([
    'Health check failed: build: Gate "build" ended failed at unknown time.',
    expect.stringMatching(/^Background loop stopped/),
  ])
})
