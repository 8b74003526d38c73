import { expect, test, vi } from 'vitest'
import type { Bridge } from '../../../../bridge/page'
import { fakeBridge } from '../../../../test/support/fakeIpc'
import type { TaskProjection, TaskProjectionTask } from '../../../types'
import { createTaskActions } from './actions'
import { createTaskBoard } from './board'
import { boardItems } from './boardState'
import { createPolicy } from './policy'

const PROOF = 'npm test passed'
const garden = { id: 'g', name: 'Garden', path: '/garden', addedAt: 1 }
const shed = { id: 's', name: 'Shed', path: '/shed', addedAt: 1 }
const ok = async () => ({ ok: true }) as const
const refuses = (error: string) => async () => ({ ok: false, error }) as const
const throws = () => Promise.reject(new Error('Gone'))

const projectionOf = (...statuses: string[]): TaskProjection => ({
  schema: 'nuvro.task_projection.v1',
  generated_at: '',
  tasks: statuses.map(
    (status, at): TaskProjectionTask => ({
      id: `t${at}`,
      title: 'Sow',
      status,
      current_version: 1,
      messages: [],
      events: [],
    }),
  ),
})

async function boardOf(statuses: string[], members: Partial<Bridge> = {}) {
  const projection = projectionOf(...statuses)
  const bridge: { -readonly [Name in keyof Bridge]: Bridge[Name] } = {
    ...fakeBridge().tarquen,
    readTaskProjection: async () => ({ projection }),
    ...members,
  }
  const clock = { now: 0 }
  const policy = createPolicy({ read: () => null, write() {} })
  const needs = { bridge, policy, onProjectChanged() {}, now: () => clock.now }
  const board = createTaskBoard({ ...needs, projects: () => [garden] })
  const sendToChat = vi.fn(async () => {})
  const actions = createTaskActions({ ...needs, board, sendToChat })
  await board.refreshTaskBoard()
  const state = board.state.getState
  const items = () => boardItems(state())
  return {
    board,
    actions,
    bridge,
    policy,
    clock,
    projection,
    sendToChat,
    state,
    items,
    item: items()[0]!,
    outcome: (key = 'g:t0') => state().operations[key]?.text,
  }
}

test('only the latest refresh delivers rows and ends the loading', async () => {
  const { board, bridge, state, items } = await boardOf([])
  const answers: ((answer: { projection: TaskProjection }) => void)[] = []
  bridge.readTaskProjection = () => new Promise(resolve => answers.push(resolve))
  const [first, second] = [board.refreshTaskBoard({ showLoading: true }), board.refreshTaskBoard()]
  answers[0]!({ projection: projectionOf('open') })
  await first
  expect([state().isLoading, items().length]).toEqual([true, 0])
  answers[1]!({ projection: projectionOf('open', 'open') })
  await second
  expect([state().isLoading, items().length]).toEqual([false, 2])
})

test('a failed discovery and a project without tasks are no faults of the board', async () => {
  const { state } = await boardOf([], {
    discoverTaskProjections: throws,
    readTaskProjection: async () => ({ projection: null, error: 'missing projection' }),
  })
  expect(state().rows).toEqual([{ project: garden, projection: null }])
})

test('auto-accept is off at first; on, it passes each folder once and causes one more refresh', async () => {
  const autoAcceptCertified = vi.fn<Bridge['autoAcceptCertified']>(async ({ projectPath }) =>
    projectPath === garden.path ? throws() : { ok: true, summary: { accepted: 2 } },
  )
  const discoverTaskProjections = vi.fn(async () =>
    [{ ...garden, id: 'found' }, shed].map(project => ({ project, projection: projectionOf() })),
  )
  const { board, policy, state } = await boardOf([], { autoAcceptCertified, discoverTaskProjections })
  expect(autoAcceptCertified).not.toHaveBeenCalled()
  policy.setState({ autoApprove: true })
  await board.refreshTaskBoard()
  expect(state().rows.map(({ project }) => project.id)).toEqual(['g', 's'])
  expect(state().notice).toMatchObject({ accepted: 2, failed: 1, source: 'auto' })
  expect([autoAcceptCertified.mock.calls.length, discoverTaskProjections.mock.calls.length]).toEqual([2, 3])
})

test('a proof is accepted only with a ticket that neither time nor new work has aged', async () => {
  const reviewTask = vi.fn(ok)
  const { actions, bridge, clock, item, state, outcome } = await boardOf(['review'], {
    reviewTask,
    startTaskReviewChat: ok,
  })
  await actions.startReviewChatFromBoard(item)
  expect(state().error).toBe('Task review chat did not return a fresh verification contract.')
  await actions.completeTaskFromBoard(item, PROOF)
  expect(state().error).toBe('Start a fresh verification chat before accepting proof for XP.')

  bridge.startTaskReviewChat = async () => ({ ok: true, contract: { codex_prompt: 'Check' } })
  await actions.startReviewChatFromBoard(item)
  const events = [{ event_id: 'e', task_id: 't0', version: 2, event_type: 'completed', created_at: 0 }]
  await actions.completeTaskFromBoard({ ...item, task: { ...item.task, events } }, PROOF)
  clock.now += 2 * 3_600_000
  await actions.completeTaskFromBoard(item, PROOF)
  expect(reviewTask).not.toHaveBeenCalled()

  await actions.startReviewChatFromBoard(item)
  await Promise.all([1, 2].map(() => actions.completeTaskFromBoard(item, PROOF)))
  expect(reviewTask.mock.calls).toMatchObject([[{ reward: 1, proof: PROOF, actor: 'human' }]])
  expect([outcome(), state().tickets]).toEqual(['Accepted proof T0', {}])
})

test('empty words send nothing, and a finish stays done when the refresh after it fails', async () => {
  const finishTask = vi.fn(ok)
  const { actions, bridge, item, state, outcome } = await boardOf(['claimed'], { finishTask })
  await actions.finishTaskFromBoard(item, 'done')
  expect(state().error).toMatch(/^Meaningful proof required: proof must name/)
  await actions.reviseTaskFromBoard(item, '  ')
  expect([state().error, outcome()]).toEqual(['Revision note required before sending work back.', undefined])
  bridge.readTaskProjection = throws
  await actions.finishTaskFromBoard(item, PROOF)
  expect([outcome(), state().error]).toEqual(['Updated T0', 'Task finished, but refresh failed: Gone'])
  expect(finishTask).toHaveBeenCalledOnce()
})

test.each([
  ['open', 'T0: Held by ada', 0],
  ['in-progress', 'Sent T0 to nuvro', 1],
])('getting done a task that is %s, where a claim would be refused', async (status, said, sent) => {
  const { actions, item, outcome, sendToChat } = await boardOf([status], {
    claimTask: refuses('Held by ada'),
    noteTask: throws,
  })
  await actions.getItDoneFromBoard(item)
  expect([outcome(), sendToChat.mock.calls.length]).toEqual([said, sent])
})

test.each([
  [ok, 'Next cycle T0'],
  [refuses('No backlog'), 'T0: No note'],
])('deferring needs one request that goes through (%#)', async (backlogTask, said) => {
  const { actions, item, outcome } = await boardOf(['review'], {
    reviseTask: refuses('No revision'),
    backlogTask,
    noteTask: refuses('No note'),
  })
  await actions.deferToNextCycle(item)
  expect(outcome()).toBe(said)
})

test('a cleared lane is empty at once, and a task that could not be stopped comes back', async () => {
  const { actions, bridge, projection, items, outcome, state } = await boardOf(Array(11).fill('open'))
  bridge.stopTask = async ({ taskId }) => {
    await Promise.resolve()
    if (taskId === 't9') return { ok: false, error: '' }
    projection.tasks = projection.tasks.filter(({ id }) => id !== taskId)
    return { ok: true, projection }
  }
  const clearing = actions.clearTaskLane('capture', boardItems(state()))
  expect(items()).toEqual([])
  await clearing
  await expect.poll(() => items().map(({ key }) => key)).toEqual(['g:t9'])
  expect([outcome('g:t9'), state().error]).toEqual(['T9: clear failed', ''])
})

test('ideas that are typed faster than they are saved become a task each', async () => {
  const createTask = vi.fn(ok)
  const { board } = await boardOf([], { createTask })
  const onFailed = vi.fn()
  const file = (text: string, isBack = false) =>
    board.createTaskFromCapture({ project: garden, text, tag: '', mayBegin: () => !isBack, onFailed })
  await Promise.all([file('Eggs'), file('Back in the field', true), file('Milk')])
  expect(createTask.mock.calls.flat()).toMatchObject([{ title: 'Eggs' }, { title: 'Milk' }])
  expect(onFailed).not.toHaveBeenCalled()
})
