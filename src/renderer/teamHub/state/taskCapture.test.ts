import { expect, test, vi } from 'vitest'
import { teamWindow } from '../../../../test/page/teamWindow'
import { aTask } from '../../../../test/support/teamHub'
import { createTaskCapture } from './taskCapture'

async function open(more: Parameters<typeof aTask>[0][] = []) {
  const requests: [string, unknown][] = []
  const members = ['createTask', 'claimTask', 'finishTask', 'reviseTask', 'noteTask', 'delegateTask'].map(
    name => [
      name,
      async (payload: unknown) =>
        requests.push([name, payload]) && { ok: true, task: { id: 'new', display_id: 'GAR-2' } },
    ],
  )
  const tasks = [{ id: 'old', display_id: 'GAR-1', status: 'claimed' }, ...more].map(aTask)
  const projection = { schema: 'nuvro.task_projection.v1', tasks }
  const window = teamWindow({
    ...Object.fromEntries(members),
    readTaskProjection: async () => ({ projection }),
  })
  await window.panel.reloadTaskProjection()
  const startTurn = vi.fn()
  const capture = createTaskCapture({
    ...window,
    findProject: window.projects.find,
    chats: { send: vi.fn() },
    startTurn,
  })
  return { ...window, ...capture, requests, startTurn }
}

test.each([
  [
    'Authority:  ship the   beta',
    'createTask',
    { title: 'Authority: ship the beta', tag: 'decision' },
    'Queued authority decision GAR-2.',
  ],
  [
    'approve this',
    'finishTask',
    { taskId: 'old', proof: 'Team human approved: approve this' },
    'Approved active task GAR-1.',
  ],
  ['reject: too long', 'reviseTask', { taskId: 'old' }, 'Rejected active task GAR-1 for revision.'],
  ['approve the budget for seeds', 'noteTask', { taskId: 'old' }, 'Added to active task GAR-1.'],
])('"%s" leads to %s', async (line, member, payload, told) => {
  const { captureTeamHubCommand, requests, notice } = await open()
  await captureTeamHubCommand(line)
  expect([requests, notice()]).toMatchObject([[[member, payload]], told])
})

test('a verdict is on the task that waits for it, and on the one that the person was shown', async () => {
  const { captureTeamHubCommand, requests } = await open([{ id: 'done', status: 'review' }])
  await captureTeamHubCommand('approve')
  await captureTeamHubCommand('approve', 'old')
  await captureTeamHubCommand('approve', '')
  expect(requests).toMatchObject([
    ['finishTask', { taskId: 'done' }],
    ['finishTask', { taskId: 'old' }],
    ['createTask', {}],
    ['claimTask', {}],
  ])
})

test('a line for the selected member becomes their task, once, and starts', async () => {
  const { captureTeamHubCommand, delegateTaskFromHub, navigation, requests, startTurn } = await open()
  navigation.go({ memberSlug: 'ada' })
  const line = 'find 3 high quality customer leads'
  expect(
    await Promise.all([
      captureTeamHubCommand(line),
      captureTeamHubCommand(line),
      delegateTaskFromHub({} as never),
    ]),
  ).toEqual([true, false, 'Team is busy.'])
  expect(requests).toMatchObject([
    ['createTask', { note: expect.stringMatching(/\nMember owner: ada\.$/) }],
    ['claimTask', { taskId: 'new', owner: 'ada' }],
  ])
  expect(startTurn.mock.calls).toMatchObject([
    [
      {
        threadId: 'task_p_new',
        teamMember: 'ada',
        words: line,
        prompt: expect.stringMatching(/^Selected Team member: ada\.\n\n/),
      },
    ],
  ])
})

test('scheduled work starts for its owner, and is no note on the active task', async () => {
  const { runScheduledWork, requests, startTurn } = await open()
  await runScheduledWork({
    commandText: 'run loop for Sow beans; do not start duplicate work',
    goalLine: 'Sow beans',
    ownerActorId: 'member:p:ada',
  })
  expect(requests).toMatchObject([
    ['createTask', { title: 'Loop tick: Sow beans', tag: 'agent' }],
    ['claimTask', { owner: 'ada' }],
  ])
  expect(startTurn).toHaveBeenCalledOnce()
})

test('a task that can’t be claimed stays created; one that can’t be created leaves the line in the box', async () => {
  const { captureTeamHubCommand, bridge, startTurn, notice } = await open()
  bridge.claimTask = async () => ({ ok: false })
  expect([await captureTeamHubCommand('fix the valve'), notice(), startTurn.mock.calls]).toEqual([
    true,
    'Created task GAR-2; start failed: unknown error',
    [],
  ])
  bridge.createTask = async () => ({ ok: false })
  expect([await captureTeamHubCommand('fix the valve'), notice()]).toEqual([false, 'Could not create task.'])
})
