import { expect, test } from 'vitest'
import { teamWindow } from '../../../../test/page/teamWindow'
import { memberRunFinalOutcome } from '../../../lib/members/runChat/outcome'
import type { MemberLoopEvent, MemberOperateEvent } from '../../../types'
import { createMemberRuns } from '../../teamHub/state/memberRuns'
import { createMemberStream } from '../memberStream'
import { parseMemberActivitySnapshot } from './activitySnapshot'
import { createActivityFollower } from './followActivity'
import { createRunEvents } from './runEvents'

const ADA = 'member:p:ada'

function openWindow() {
  const window = teamWindow()
  const runs = createMemberRuns({
    ...window,
    stream: createMemberStream({ chats: {} as never, nameOf: () => 'Ada' }),
  })
  const events = createRunEvents({
    ...window,
    runs,
    projectIdOf: path => (path === '/garden' ? 'p' : undefined),
  })
  const run = { projectPath: '/garden', slug: 'ada', runId: 'r' }
  return {
    ...window,
    ...events,
    card: () => runs.cardOf('p', 'ada'),
    known: runs.state.getState,
    tick: (event: Partial<MemberOperateEvent>) =>
      events.handleMemberOperateEvent({ ...run, type: 'progress', ...event }),
    loop: (event: Partial<MemberLoopEvent>) =>
      events.handleMemberLoopEvent({ ...run, type: 'stdout', ...event }),
  }
}

test('a tick shows what it does, and takes no late step for news', () => {
  const { tick, card, known } = openWindow()
  tick({ type: 'started', projectPath: '/elsewhere' })
  tick({ type: 'started' })
  tick({ progress: { kind: 'tool', text: 'edit: beds.ts' } })
  tick({ type: 'exit', code: null, signal: 'SIGTERM' })
  tick({ progress: { kind: 'tool', text: 'late' } })
  expect([card()?.status, card()?.tools, known().operating.size, known().tickStarts]).toEqual([
    'failed',
    ['Edit beds.ts'],
    0,
    {},
  ])
  tick({ type: 'started' })
  tick({ progress: { kind: 'phase', text: 'Working on: Water' } })
  expect(card()).toMatchObject({ status: 'working', goal: 'Water' })
})

test('a tick that was held back is not told as done', () => {
  const { tick, card } = openWindow()
  const outcome = { status: 'nothing', statusLabel: 'Nothing changed', text: 'Its limit is reached.' }
  tick({ type: 'exit', code: 0, outcome })
  expect(card()).toMatchObject({ result: 'Its limit is reached.', outcome: { label: 'Nothing changed' } })
})

test('a loop is awake until its own exit, and only telling lines are kept', () => {
  const { loop, notice, known } = openWindow()
  loop({ type: 'started' })
  loop({ line: '12345678' })
  loop({ line: '123456789' })
  loop({ type: 'exit', runId: 'older', keepWorking: true })
  expect([notice(), known().awake.has(ADA)]).toEqual(['ada: 123456789', true])
  loop({ type: 'exit', code: 1 })
  expect([notice(), known().awake.size]).toEqual(['ada stopped: exit 1', 0])
  expect(known().activity[ADA]?.map(({ status }) => status)).toEqual(['Stopped', 'Working', 'Awake'])
  loop({ type: 'exit', signal: 'SIGTERM' })
  expect(notice()).toBe('ada stopped.')
  loop({ type: 'started', keepWorking: true })
  loop({ type: 'exit', keepWorking: true })
  expect(notice()).toBeFalsy()
})

const snapshot = (status: string, events: object[], updatedAt = new Date()) => ({
  schema: 'nuvro.member_activity.v1',
  runId: 'r',
  worktreePath: '/tree',
  status,
  updatedAt,
  events,
})

test('a tick that another process runs shows each of its steps once, and leaves the desk to that process', async () => {
  const { handleMemberOperateEvent, card, known } = openWindow()
  let file: object = snapshot('running', [], new Date(0))
  const { look } = createActivityFollower(
    async () => ({ content: JSON.stringify(file) }),
    handleMemberOperateEvent,
  )
  await look('/garden', 'ada')
  expect(card()).toBeUndefined()
  const steps = [
    { id: 1, kind: 'phase', text: 'Working on: Beans' },
    { id: 2, kind: 'tool', text: 'Read', path: '/tree/a.ts' },
    { id: 3, kind: 'tool', text: 'Edit a.ts', path: '/tree/a.ts' },
  ]
  file = snapshot('running', steps.slice(0, 2))
  await look('/garden', 'ada')
  expect(known().operating.has(ADA)).toBe(true)
  const outcome = memberRunFinalOutcome({ receipt: { needs_user: true, ask: 'Which bed?' }, durationMs: 0 })
  file = { ...snapshot('completed', steps), outcome }
  await look('/garden', 'ada')
  expect(card()).toMatchObject({ goal: 'Beans', tools: ['Edit a.ts', 'Read a.ts'] })
  expect(card()?.outcome?.label).toBe('Waiting on you')
  expect(known().operating.size).toBe(0)
})

test('a snapshot keeps its last 40 steps, and the first of two with one id', () => {
  const steps = Array.from({ length: 45 }, (_, at) => ({ id: 45 - at, kind: 'text', text: 'first' }))
  const { events = [] } =
    parseMemberActivitySnapshot(snapshot('odd', [...steps, { id: 6, kind: 'text', text: 'second' }, {}])) ??
    {}
  expect([events.length, events[0]]).toMatchObject([40, { id: 6, text: 'first' }])
})
