import { expect, test } from 'vitest'
import { aTask } from '../../../test/support/teamHub'
import type { LinkedTaskState } from '../../types'
import * as hub from './teamHubLite'

const link = (number: number, fields: Partial<LinkedTaskState> = {}): LinkedTaskState => ({
  taskId: `TRQ-${number}`,
  taskRef: `TRQ-${number}`,
  title: `Bed ${number}`,
  updatedAt: number,
  ...fields,
})

test('tasks are found by the marks of a message, or where its words tell of their making', () => {
  const found = hub.extractTeamHubLinkedTasksFromMessages(
    [
      { text: 'I created TRQ-1', meta: { taskRef: 'TRQ-12' } },
      { text: 'Task created: trq-41\nOwner: bo\nStatus:\nclaimed' },
      { text: 'TRQ-7 looks hard' },
    ],
    { owner: 'ava' },
  )
  expect(found).toEqual([
    { taskId: 'TRQ-12', taskRef: 'TRQ-12', title: 'Linked task TRQ-12', owner: 'ava', status: 'created' },
    { taskId: 'TRQ-41', taskRef: 'TRQ-41', title: 'Linked task TRQ-41', owner: 'bo', status: 'claimed' },
  ])
})

test('the ledger keeps the newest eight, each once, and loses nothing to a link that knows less', () => {
  const stored = link(9, { taskId: 'a1', owner: 'ava', createdAt: 5 })
  const reread = link(9, { title: 'Linked task TRQ-9', owner: '', createdAt: undefined, status: 'open' })
  const ledger = hub.mergeTeamHubLinkedTasks([...[1, 2, 3, 4, 5, 6, 7, 8].map(n => link(n)), stored], reread)
  expect(ledger.map(({ updatedAt }) => updatedAt)).toEqual([9, 8, 7, 6, 5, 4, 3, 2])
  expect(ledger[0]).toEqual({ ...stored, status: 'open' })
})

test('a member is told of its tasks as the project has them now', () => {
  const task = aTask({ id: 'a1', display_id: 'TRQ-1', title: 'Task: Sow', status: 'review', owner: 'ava' })
  const tasks = [
    { ...task, claimed_by: 'bo', metadata: { latest_agent_proof: 'test passed' }, updated_at: 9 },
  ]
  const ledger = [link(1, { sourceThreadId: 'desk' }), { taskId: 'a1', title: '' }, link(2)]
  expect(hub.buildTeamHubLinkedTaskContext(ledger, tasks).split('\n').slice(3)).toEqual([
    '- TRQ-1: Sow',
    '  owner: bo',
    '  status: review',
    '  proof: test passed',
    '  source_member_room: (desk)',
    '- TRQ-2: Bed 2',
    '  status: created',
  ])
})

test.each([
  ['What did you do yesterday?', ''],
  ['do it', 'start TRQ-2'],
  ['please kick off the task', 'start TRQ-2'],
  ['get trq-1 done', 'start TRQ-1'],
  ['start it?', ''],
  ['continue', ''],
  ['start TRQ-3', ''],
  ['is it done yet?', 'status TRQ-3'],
  ["what's the progress of TRQ-1?", 'status TRQ-1'],
  ['report status when done', ''],
  ['add a footer on TRQ-1', 'steer TRQ-1'],
  ['add a footer for that task', ''],
  ['fix the copy on TRQ-1 and TRQ-2', ''],
])('"%s" means: %s', (text, meaning) => {
  const ledger = [
    link(1, { status: 'in_progress' }),
    link(3, { status: 'done' }),
    link(2, { status: 'open' }),
  ]
  const meant = Object.entries({
    start: hub.resolveTeamHubLinkedTaskStart(text, ledger),
    status: hub.resolveTeamHubLinkedTaskStatus(text, ledger),
    steer: hub.resolveTeamHubLinkedTaskSteering(text, ledger),
  })
  expect(meant.flatMap(([what, task]) => (task ? `${what} ${task.taskRef}` : [])).join()).toBe(meaning)
})

test('only its holder may start a task that is claimed', () => {
  const refused = { ok: false, error: '{"reason":"already_claimed","claimed_by":"ava"}' }
  expect(['ava', 'bo'].map(owner => hub.linkedTaskClaimAllowsStart(refused, owner))).toEqual([true, false])
})

test('a member’s chats open in the order: with tasks, about something, newest, the desk', () => {
  const nuvroContext = { teamMember: 'seed-lead' }
  const chats = [
    { id: 'desk', updatedAt: 9 },
    { id: 'older', title: 'Working with Seed Lead', nuvroContext, updatedAt: 1 },
    { id: 'newer', nuvroContext, updatedAt: 2 },
    { id: 'named', title: 'Pricing', nuvroContext },
    { id: 'archived', archivedAt: 1, nuvroContext },
    { id: 'tasks', nuvroContext: { ...nuvroContext, linkedTasks: [link(1)] } },
    { id: 'foreign' },
  ]
  const order = hub.sortTeamHubMemberThreadsForOpen(chats, 'seed-lead', 'desk').map(({ id }) => id)
  expect(order).toEqual(['tasks', 'named', 'newer', 'older', 'desk'])
})

test.each([
  [{ prState: 'MERGED', commitsAhead: 3 }, 'Merged'],
  [{ prState: 'abandoned', prUrl: 'u' }, 'Closed'],
  [{ prState: 'open', prUrl: 'u' }, 'Open PR'],
  [{ commitsAhead: 3 }, 'Needs merge'],
  [{ commitsAhead: 2.5 }, ''],
])('work with %j reads "%s"', (facts, label) => {
  expect(hub.memberMergeLabel(hub.memberMergeState(facts))).toBe(label)
})
