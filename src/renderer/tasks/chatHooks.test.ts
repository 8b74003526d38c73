import { expect, onTestFinished, test, vi } from 'vitest'
import { createFakeMain } from '../../../test/page/fakeMain'
import { createChats } from '../chat/model/createChats'
import { insertStoppedTaskUpdates } from '../chat/thread/stoppedTasks'
import { taskWorkRows } from '../members/work/workRows'
import { taskChatHooks } from './chatHooks'
import type { RoomOrdersNeeds } from './linkedTasks/roomOrders'

const address = { projectPath: '/p', taskId: 'a1' }

/** Ada's room, in which she has just told of a new task. */
async function roomWithTask() {
  const main = createFakeMain()
  const usual = main.openWindow(1)
  const task = { id: 'a1', display_id: 'TRQ-1', title: 'Sow beans', status: 'open' }
  const done = () => vi.fn().mockResolvedValue({ ok: true })
  const bridge = {
    ...usual.bridge,
    readTaskProjection: vi.fn().mockResolvedValue({ projection: { tasks: [task] } }),
    createTask: done(),
    readTaskDetail: done(),
    claimTask: done(),
    noteTask: done(),
    stopTask: done(),
    recordLinkedTaskStartFailure: done(),
  }
  const chats = createChats({ ...usual, hooks: () => [hooks] })
  const onTasksChanged = vi.fn()
  const readFirst = vi.fn<RoomOrdersNeeds['readFirst']>()
  const projects = { find: () => ({ path: '/p' }) }
  const hooks = taskChatHooks({ bridge, chats, projects, readFirst }, onTasksChanged)
  onTestFinished(chats.close)
  await chats.loadThreads('p')
  const room = chats.newThread('p', { teamMember: 'ada' })
  const say = (text: string) => chats.send(text, [], 'p', room)
  async function reply(number: number, result: string) {
    const turn = await vi.waitUntil(() => main.turns[number])
    turn.say({ type: 'result', result })
    turn.end()
  }
  const ledger = () => main.saved.get(room)?.nuvroContext?.linkedTasks
  await Promise.all([say('We need beans'), reply(0, 'Task created: TRQ-1')])
  await vi.waitUntil(ledger)
  const texts = () => main.saved.get(room)?.messages.map(({ text }) => text)
  return { main, bridge, chats, room, task, say, reply, ledger, texts, onTasksChanged, readFirst }
}

test('a room’s task is started once, steered, noted on and asked about, all without the member', async () => {
  const { main, bridge, chats, room, task, say, reply, ledger, onTasksChanged } = await roomWithTask()
  expect(ledger()).toMatchObject([{ taskId: 'a1', title: 'Sow beans', owner: 'ada' }])
  const fromBoard = { title: 'Sow beans', context: { linkedTasks: [{ taskId: 'a1', title: 'Sow beans' }] } }
  await chats.ensureThread('p', 'task_p_a1', fromBoard)

  expect(await Promise.all([say('do it'), say('start it')])).toEqual([
    'Started "Sow beans" in a chat of its own.',
    '"Sow beans" is already running.',
  ])
  expect(bridge.claimTask.mock.calls).toEqual([[{ ...address, owner: 'ada' }]])
  const workRows = (...running: string[]) =>
    taskWorkRows(main.saved.get(room)?.messages ?? [], {
      members: [],
      feed: [],
      running: new Set(running),
      startedThisSession: new Set(),
    })
  const row = { what: 'Sow beans', slug: 'ada', taskId: 'a1' }
  expect([workRows('task_p_a1'), workRows()]).toMatchObject([
    [{ ...row, state: 'running' }],
    [{ ...row, state: 'stopped' }],
  ])
  expect(
    insertStoppedTaskUpdates(main.saved.get(room)?.messages ?? [], new Set(), new Set()).at(-1),
  ).toMatchObject({ statusLabel: 'Task update', meta: { threadId: 'task_p_a1' } })
  expect(main.saved.get('task_p_a1')?.nuvroContext).toMatchObject({
    teamMember: 'ada',
    linkedTasks: [{ taskId: 'a1', sourceThreadId: room }],
  })

  await say('use two rows for that task')
  await expect
    .poll(() => main.saved.get('task_p_a1')?.messages.at(-1)?.text)
    .toBe('use two rows for that task')
  await reply(1, 'Sown.')
  await expect
    .poll(() => bridge.noteTask.mock.calls.flat())
    .toEqual([
      { ...address, note: 'use two rows for that task' },
      { ...address, note: 'Sown.', actor: expect.stringMatching(/^Claude[\w-]*$/) },
    ])
  expect(onTasksChanged).toHaveBeenCalledWith('p')

  task.status = 'done'
  expect(await say('is it done yet?')).toBe('"Sow beans": done.')
  // The project lists only its last few finished tasks.
  bridge.readTaskProjection.mockResolvedValue({ projection: { tasks: [] } })
  expect(await say('status')).toBe('"Sow beans": done.')
  expect(main.turns).toHaveLength(2)
})

test('words sent as a task become the one that "start it" means, and a refusal leaves the room as it was', async () => {
  const { main, bridge, chats, room, task, say, texts } = await roomWithTask()
  const file = { path: '/p/figs.txt', name: 'figs.txt', mimeType: 'text/plain', source: 'file' }
  const sendAsTask = () => chats.send('- Water the figs\nTwice', [file], 'p', room, { asTask: true })
  bridge.createTask.mockResolvedValueOnce({ ok: false })
  await expect(sendAsTask()).rejects.toThrow('Could not create task.')
  expect(texts()).toHaveLength(2)

  const figs = { id: 'a2', display_id: 'TRQ-2', title: 'Water the figs', status: 'open' }
  bridge.createTask.mockResolvedValue({ ok: true, task: figs })
  bridge.readTaskProjection.mockResolvedValue({ projection: { tasks: [task, figs] } })
  await sendAsTask()
  expect(bridge.createTask.mock.lastCall).toMatchObject([
    { title: 'Water the figs', note: expect.stringContaining('Twice') },
  ])
  expect(main.turns).toHaveLength(1)
  bridge.readTaskDetail.mockResolvedValue({
    ok: true,
    task: {
      messages: [
        { actor: 'human', content: bridge.createTask.mock.lastCall?.[0].note },
        { actor: 'ada', content: 'Looked at it.' },
      ],
    },
  })
  expect(await say('start it')).toBe('Started "Water the figs" in a chat of its own.')
  expect(main.turns[1]?.message).toMatch(
    /^Water the figs\n\nAsked in the chat: - Water the figs\nTwice\nAttached: \/p\/figs\.txt\n.*\n\nstart it$/,
  )
})

test('private words for a task stay on the computer', async () => {
  const { bridge, chats, room, say, reply, readFirst, onTasksChanged } = await roomWithTask()
  readFirst.mockResolvedValue('')
  expect(await say('add my dentist bill for that task')).toBe('')
  const withLocalModel = { taskContext: address, targetBackend: 'home' } as const
  await Promise.all([chats.send('My bill', [], 'p', room, withLocalModel), reply(1, 'It is high')])
  await vi.waitFor(() => expect(onTasksChanged).toHaveBeenCalled())
  expect(bridge.noteTask).not.toHaveBeenCalled()
})

test.each([
  ['another holds it', 0],
  ['its chat can’t be read', 1],
])('the member answers in the room when a task can’t start: %s', async (_, releases) => {
  const { bridge, chats, say, reply, texts } = await roomWithTask()
  if (releases) vi.spyOn(chats, 'ensureThread').mockResolvedValue(undefined)
  else
    bridge.claimTask.mockResolvedValue({ ok: false, error: '{"reason":"already_claimed","claimed_by":"bo"}' })
  await Promise.all([say('do it'), reply(1, 'On it.')])
  await expect
    .poll(() => texts()?.slice(2))
    .toEqual(['do it', "Could not start this in the background, so I'm answering here instead.", 'On it.'])
  expect(bridge.recordLinkedTaskStartFailure).toHaveBeenCalledOnce()
  expect(bridge.stopTask).toHaveBeenCalledTimes(releases)
})
