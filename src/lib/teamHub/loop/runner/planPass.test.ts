import { expect, test } from 'vitest'
import { aMission } from '../../../../../test/support/teamHub'
import type { Fields } from '../../../base/json/fields'
import { planPass } from './planPass'

const plan = (projection: Fields, supervisor: Fields | null = null, turns = new Map<string, number>()) =>
  planPass({
    projectPath: '/garden',
    projection,
    supervisor,
    now: '2025-01-01T00:15:00Z',
    turns,
    hasOwner: () => true,
    restingUntil: () => null,
  })

const waiting = {
  id: 't1',
  display_id: 'TRQ-1',
  title: 'Buy seeds',
  status: 'review',
  messages: [{ content: 'Supervisor decision: ASK\nSidecar while waiting:\n  check the receipts \nThanks' }],
}
const sidecar = (fields: Fields) => ({ id: 't2', title: 'loop supervisor  sidecar for TRQ-1', ...fields })

test('a sidecar comes before a due mission, until it has had its turn', () => {
  const projection = { tasks: [waiting], missions: [aMission()] }
  const { actions, counts } = plan(projection)
  expect(actions).toMatchObject([
    { title: 'Loop Supervisor sidecar for TRQ-1', supervisorDecision: 'ask', sidecar: 'check the receipts' },
    { missionId: 'm1' },
  ])
  expect(counts).toMatchObject({ runnableCount: 2 })
  expect(plan(projection, null, new Map([[actions[0]!.executionId, 1]])).actions[0]).toMatchObject({
    missionId: 'm1',
  })
})

test.each([
  ['its child is at work', [waiting, sidecar({ status: 'claimed' })], ['t2']],
  ['its child has ended', [waiting, sidecar({ status: 'done' })], []],
  ['its child waits for a person', [waiting, sidecar({ metadata: { approval_status: 'Pending' } })], []],
  ['it has ended', [{ ...waiting, status: 'cancelled' }], []],
  ['it is a sidecar itself', [{ ...waiting, title: 'Loop Supervisor sidecar for TRQ-0' }], []],
])('the sidecars of a waiting task when %s', (_, tasks, reused) => {
  const offered = plan({ tasks }).actions.filter(action => action.kind === 'supervisor_sidecar')
  expect(offered.map(action => action.existingTaskId)).toEqual(reused)
})

const proved = {
  id: 't9',
  display_id: 'TRQ-9',
  title: 'Sow',
  status: 'done',
  review: { proof: 'Beans are UP' },
}
const child = { taskRef: 'TRQ-9', state: 'proof-ready', proof: 'beans are up' }
const supervisor = { nextDecision: 'next', activeChild: child }

test.each([
  ['the task carries the proof', supervisor, [proved], 1],
  ['the task says something else', supervisor, [{ ...proved, review: { proof: 'No beans' } }], 0],
  ['the decision is to wait', { ...supervisor, nextDecision: 'wait' }, [proved], 0],
  ['the child is not finished', { ...supervisor, activeChild: { ...child, state: 'undone' } }, [proved], 0],
  [
    'it was chosen before',
    supervisor,
    [proved, { id: 'n', title: 'Commander next goal after TRQ-9', status: 'done' }],
    0,
  ],
])('a next goal when %s', (_, record, tasks, count) => {
  expect(plan({ tasks }, record).actions.filter(({ kind }) => kind !== 'loop_tick')).toHaveLength(count)
})

test('due work takes over the next goal, and only what can run beside it stays', () => {
  const missions = [
    aMission(),
    aMission({ id: 'm2', objective: 'Weed' }),
    aMission({ id: 'm3', objective: 'Water', owner: 'bo' }),
  ]
  const { actions, candidateReport, counts } = plan({ tasks: [proved], missions }, supervisor)
  expect(actions).toMatchObject([
    {
      missionId: 'm1',
      supervisorBoundary: {
        parentTaskRef: 'TRQ-9',
        projectStatePath: '.nuvro/state/team-commander-supervisor.json',
      },
      nextCheckLine: expect.stringMatching(/ \| selected by Commander supervisor after TRQ-9$/),
    },
    { missionId: 'm3' },
  ])
  expect(candidateReport).toContainEqual(
    expect.objectContaining({ missionId: 'm2', blockedReason: 'parallel owner conflict', selected: false }),
  )
  expect(counts.commanderSupervisorConcreteSelectionCount).toBe(1)
})

test('the task that just closed is not its own next goal', () => {
  const due = {
    ...proved,
    status: 'open',
    review: null,
    objective: 'Beans are up: proof',
    metadata: { loop: true },
  }
  const { actions, candidateReport } = plan({ tasks: [due] }, supervisor)
  expect(candidateReport).toMatchObject([{ blockedReason: 'same parent task' }])
  expect(actions.at(-1)?.title).toBe('Commander next goal after TRQ-9')
})
