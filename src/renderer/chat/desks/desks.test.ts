import { expect, onTestFinished, test, vi } from 'vitest'
import type { Bridge } from '../../../../bridge/page'
import { createFakeMain } from '../../../../test/page/fakeMain'
import { endedByPerson } from '../../../lib/members/workCard/cardEvents'
import { reduceMemberWorkCard } from '../../../lib/members/workCard/workCard'
import type { Message, Project, ProjectMemberContract, Thread } from '../../../types'
import type { Workbench } from '../../frame'
import { createNavigation, nowhere } from '../../frame/navigation/navigation'
import { createMemberStream } from '../../members/memberStream'
import { createTeammates } from '../../members/teammates'
import { teamHubPanelState } from '../../teamHub/state/teamPanel'
import { createChats } from '../model/createChats'
import { stopChatsOf } from '../stopChats'
import { createAppDeskChats } from './appDeskChats'
import { createDeskThreads } from './deskThreads'

const DESK = 'desk_p_team_ada'
const said = (id: string): Message => ({ id, role: 'user', text: id, createdAt: 1 })

function openWindow() {
  const main = createFakeMain()
  const usual = main.openWindow(1)
  const bridge = usual.bridge as { -readonly [Member in keyof Bridge]: Bridge[Member] }
  const moveGivenName = vi.fn()
  const chats = createChats({ ...usual, moveGivenName })
  onTestFinished(chats.close)
  const navigation = createNavigation({ ...nowhere, projectId: 'p' })
  const desks = createDeskThreads({ ...usual, chats, navigation, firstProjectId: () => 'p' })
  const projects = { find: () => ({ path: '/p' }) as Project, load: async () => {} }
  const panel = teamHubPanelState({ bridge, projects, navigation })
  return {
    panel,
    main,
    bridge,
    chats,
    moveGivenName,
    desks,
    apps: createAppDeskChats({ chats, activeProjectId: () => 'p', defaultEngine: () => 'claude' }),
    team: createTeammates({
      bridge,
      projects,
      chats,
      desks,
      navigation,
      panel,
      stopChats: stopChatsOf({ chats } as Workbench),
    }),
    place: () => navigation.state.getState().place,
    shown: (id: string) => chats.state.getState().messagesByThread[id]?.map(({ text }) => text),
    save: (id: string, more: Partial<Thread> = {}) =>
      main.saved.set(id, {
        id,
        projectId: 'p',
        title: id,
        createdAt: 1,
        updatedAt: 1,
        messages: [],
        ...more,
      }),
  }
}

test('a member’s desk is its older chat where it has one, never a task’s, and is made once', async () => {
  const { desks, main, save } = openWindow()
  for (const id of ['task_p_1', 't_member_1']) save(id, { nuvroContext: { teamMember: 'ada' } })
  save('older', { nuvroContext: { teamMember: 'bob' } })
  expect(await desks.openMemberDeskThread('p', 'bob')).toBe('older')
  const isCurrent = vi.fn().mockReturnValueOnce(true)
  expect(await desks.openMemberDeskThread('p', 'ada', { isCurrent })).toBeUndefined()
  expect(main.saved.has(DESK)).toBe(false)
  expect(await desks.openMemberDeskThread('p', 'ada', { title: 'Ada', engine: 'codex' })).toBe(DESK)
  expect(main.saved.get(DESK)).toMatchObject({
    title: 'Ada',
    backend: 'codex',
    nuvroContext: { deskKey: DESK },
  })
})

test('a task that is opened twice has one chat', async () => {
  const { desks, chats, place } = openWindow()
  await Promise.all([1, 2].map(() => desks.openTaskThread(undefined, { taskId: '7', taskTitle: 'Dig' })))
  expect(chats.state.getState().threadsByProject.p).toMatchObject([{ id: 'task_p_7', title: 'Dig' }])
  expect(place().threadId).toBe('task_p_7')
})

test('a new chat at a desk begins only once the old one is kept, and gets none of its last words', async () => {
  const { apps, bridge, chats, main, moveGivenName, save, shown } = openWindow()
  const id = 'desk_p_app_calendar'
  void apps.ask('calendar', 'What is next?')
  await vi.waitFor(() => expect(main.turns).toHaveLength(1))
  const turn = main.turns[0]!
  turn.say({ type: 'system_init', session_id: 's1' })
  bridge.keepDeskChat = vi
    .fn()
    .mockRejectedValueOnce(new Error('Disk full'))
    .mockResolvedValue({ ok: true, keptId: 'kept' })
  expect(await apps.newChat('calendar')).toBe(false)
  expect([shown(id)?.[0], turn.stoppedBy]).toEqual(['What is next?', undefined])

  await apps.send('calendar', 'Cancel lunch', 'claude')
  const begun = apps.newChat('calendar')
  await vi.waitFor(() => expect(turn.stoppedBy).toBe('new_chat'))
  turn.end()
  expect([await begun, shown(id)]).toEqual([true, []])
  // What still waited goes with the conversation, and to no engine.
  const waited = expect.objectContaining({ role: 'user', text: 'Cancel lunch' })
  expect(bridge.keepDeskChat).toHaveBeenLastCalledWith('p', id, expect.arrayContaining([waited]))
  expect(main.turns).toHaveLength(1)
  expect(main.saved.get(id)).toMatchObject({ title: 'Calendar', messages: [], sessionId: null })

  const listed = chats.state.getState().threadsByProject.p
  expect(listed).toContainEqual(expect.objectContaining({ id: 'kept', archivedAt: expect.any(Number) }))
  bridge.restoreDeskChat = async () => save(id, { messages: [said('kept words')] }).get(id)!
  await chats.takeBack('p', id, 'kept')
  expect(shown(id)).toEqual(['kept words'])
  expect(moveGivenName.mock.calls, 'its name goes with a conversation').toEqual([
    ['p', id, 'kept'],
    ['p', 'kept', id],
  ])
  void apps.ask('calendar', 'And then?')
  await vi.waitFor(() => expect(main.turns).toHaveLength(2))
  await expect(chats.takeBack('p', id, 'kept')).rejects.toThrow('Wait until the last reply')
})

test('a window takes over a compaction with its next save, not from a row’s news', async () => {
  const { desks, chats, bridge, main, save, shown } = openWindow()
  save(DESK, { messages: [said('old'), said('tail')], sessionId: 's1', nuvroContext: { teamMember: 'ada' } })
  await desks.openMemberDeskThread('p', 'ada')
  const compacted = {
    ...main.saved.get(DESK)!,
    sessionId: undefined,
    messages: [said('tail'), said('row')],
    nuvroContext: { teamMember: 'ada', compactedAt: 'T' },
  }
  main.push({
    type: 'thread-message',
    projectId: 'p',
    threadId: DESK,
    message: said('row'),
    thread: compacted,
  })
  await vi.waitFor(() => expect(shown(DESK)).toHaveLength(3))
  bridge.saveThread = async sent => (sent.nuvroContext?.compactedAt ? sent : compacted)
  await chats.persistThread('p', DESK)
  expect([shown(DESK), chats.state.getState().sessionByThread[DESK]]).toEqual([['tail', 'row'], null])
})

test('a new teammate says hello at its desk; archiving stops its turn and asks about open work', async () => {
  const { team, panel, bridge, chats, main, place } = openWindow()
  bridge.createProjectMember = async () => ({ ok: true, slug: 'ada' })
  bridge.listProjectTeam = async () => [{ slug: 'ada', name: 'Ada' } as never]
  bridge.listArchivedMembers = async () => ({ ok: false })
  const hire = () => team.createTeammate('p', { name: 'Ada', setup: true } as ProjectMemberContract)
  expect(await Promise.all([hire(), hire()])).toMatchObject([{ ok: true }, { error: 'Team is busy' }])
  expect(main.saved.get(DESK)?.messages[0]?.text).toMatch(/^Hi, I'm Ada\./)
  expect(place()).toMatchObject({ mainView: 'teamChat', memberSlug: 'ada', threadId: DESK })

  for (const text of ['Dig', 'Then sow']) void chats.send(text, [], 'p', DESK)
  await vi.waitFor(() => expect(main.turns).toHaveLength(1))
  bridge.archiveProjectMember = async ({ taskAction }) =>
    taskAction ? { ok: true } : { ok: false, tasks: [{ id: '1', title: 'Dig' }] }
  expect(await team.archiveTeammate('p', 'ada')).toMatchObject({ tasks: [{ id: '1' }] })
  // What waits stays for the day that the teammate comes back.
  main.turns[0]!.end()
  await vi.waitFor(() => expect(chats.state.getState().runningThreads.size).toBe(0))
  expect([main.turns.length, main.turns[0]!.stoppedBy]).toEqual([1, 'user'])
  expect(chats.state.getState().queuedByThread[DESK]).toMatchObject([{ text: 'Then sow', isLeftOver: true }])
  await team.archiveTeammate('p', 'ada', { taskAction: 'stop' })
  expect(panel.state.getState()).toMatchObject({ commandBusy: false, commandNotice: 'Archived Ada.' })
  expect(place()).toMatchObject({ memberSlug: 'nuvro', threadId: '' })
})

test('the latest review stands once, at the end of the desk', async () => {
  const { chats, main, shown, save } = openWindow()
  const { tellReview } = createMemberStream({ chats, nameOf: () => 'Ada' })
  save(DESK, { messages: [said('hello')] })
  const tell = (label: 'Accepted' | 'Passed') =>
    tellReview('p', reduceMemberWorkCard(null, endedByPerson('ada', label)))
  await tell('Accepted')
  await chats.editMessages('p', DESK, messages => [...messages, said('and?')])
  await tell('Passed')
  expect(shown(DESK)).toEqual(['hello', 'and?', 'Passed.'])
  expect(main.saved.get(DESK)?.messages.at(-1)).toMatchObject({
    pending: false,
    statusLabel: 'Passed',
    meta: { final: true },
  })
})
