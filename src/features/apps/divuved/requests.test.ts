import { appendFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { sessionLines } from '../../../../test/fakes/nuvro/sessionLines'
import { divuvedAtWork } from '../../../../test/support/divuvedAtWork'
import { fakeBridge } from '../../../../test/support/fakeIpc'
import type { Divuved99Request } from '../../../types'
import { registerDivuved99Ipc } from './requests'

const FOCUS = { op: 'start', kind: 'focus', minutes: 25 } as const

function withWindow({ isTrusted = true } = {}) {
  const work = divuvedAtWork()
  const { bridge, tarquen } = fakeBridge()
  registerDivuved99Ipc({ bridge, isTrustedSender: () => isTrusted, log: work.log, sync: work.sync })
  return { ...work, ask: tarquen.divuved99 }
}

test('two starts at once make one session, which is paused, resumed and stopped behind a torn line', async () => {
  const { ask, lines, logPath, passMinutes } = withWindow()
  expect(await Promise.all([ask(FOCUS), ask(FOCUS)])).toMatchObject([
    { state: { current: { remainingMs: 25 * 60_000 } }, sync: { enabled: false, message: 'Sync off' } },
    { error: 'A Divuved 99 session is already running.' },
  ])
  appendFileSync(logPath, '{"v":1,"ty')
  expect(await ask({ op: 'resume' })).toMatchObject({ error: 'Cannot resume this Divuved 99 session.' })
  await ask({ op: 'pause' })
  passMinutes(29)
  expect(await ask({ op: 'resume' })).toMatchObject({
    state: { current: { remainingMs: 25 * 60_000, paused: false } },
  })
  await ask({ op: 'stop', note: 'Doorbell' })
  expect(await ask({ op: 'stop' })).toMatchObject({
    state: { current: null, last: null, today: { minutes: 0 } },
  })
  expect(lines()).toMatchObject([
    { type: 'start', source: 'mac', planned_min: 25 },
    { type: 'pause' },
    { type: 'resume' },
    { type: 'end', status: 'partial', note: 'Doorbell' },
  ])
})

test('a session that ran out is written down once as done, and a stop takes nothing from it', async () => {
  const { ask, append, lines, now } = withWindow()
  append(sessionLines(now() - 26 * 60_000).start)
  await Promise.all([ask({ op: 'stop' }), ask({ op: 'state' })])
  expect(await ask({ op: 'week' })).toMatchObject({
    state: { last: { kind: 'focus', minutes: 25 }, today: { focus: 1 } },
  })
  expect(lines().slice(1)).toMatchObject([
    { status: 'done', inferred: true, at: new Date(now() - 60_000).toISOString() },
  ])
})

test.each([
  [[], 'Choose a Divuved 99 action.'],
  [{ op: 'skip' }, 'Unknown Divuved 99 action.'],
  [{ ...FOCUS, minutes: 10 }, 'Choose an allowed focus or meditation length.'],
  [{ op: 'pause' }, 'No Divuved 99 session is running.'],
  [{ op: 'stop', note: 'a\nb' }, 'A session note must be one line.'],
  [FOCUS, 'untrusted sender'],
])('%j is refused: %s', async (request, error) => {
  const { ask } = withWindow({ isTrusted: request !== FOCUS })
  expect(await ask(request as Divuved99Request)).toEqual({ ok: false, error })
})

test('the sync runs every five minutes, and once more for the ends that came during a run', async () => {
  const { ask, configure, log, sync, tool, passMinutes } = withWindow()
  configure({ sync: [] })
  expect(await ask({ op: 'sync' })).toMatchObject({ sync: { running: false, message: 'Sync off' } })
  const [running, stopped] = [await log.start('focus', 25), await log.stop()]
  configure({ sync: {} })
  expect(await ask({ op: 'sync' })).toMatchObject({ sync: { running: true, message: 'Sync ready' } })
  await Promise.all([running, stopped, running, stopped].map(sync.tick))
  await sync.request()
  expect(tool.calls().map(({ args }) => args.join(' '))).toEqual(['99 sync', '99 sync'])
  passMinutes(4.9)
  expect(await ask({ op: 'state' })).toMatchObject({ sync: { running: false, message: 'Synced 4 min ago' } })
  passMinutes(0.1)
  await sync.tick(stopped)
  expect(await sync.status()).toMatchObject({ message: 'Synced just now' })
})

test.each([
  [{ prints: 'Unknown command: 99' }, 'Sync needs the newer nuvro CLI'],
  [{ prints: '\n\u001b[31mboom\u001b[0m\nat sync.js', status: 1 }, 'boom'],
  [{ prints: '', status: 1 }, 'Could not sync Divuved 99.'],
])('a tool that answers %j', async (answer, message) => {
  const { configure, sync, tool } = divuvedAtWork()
  configure({ sync: {} })
  tool.answer({ '99 sync': answer })
  await sync.request()
  expect(await sync.status()).toEqual({ enabled: true, running: false, message })
})
