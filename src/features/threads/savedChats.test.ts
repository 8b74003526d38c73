import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createMainBridge } from '../../../bridge/main'
import { fakeIpc } from '../../../test/support/fakeIpc'
import { noThreadNeighbours } from '../../../test/support/neighbours'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../../lib/base/files/fileQueue'
import { createWindowChatOwnership } from '../../lib/chat/ownership/windowChatOwnership'
import { createListReceiver } from '../../lib/threads/listChanges'
import type { ThreadNeighbours } from '../../lib/threads/neighbours'
import { createThreadStore } from '../../lib/threads/threadStore'
import type { Message, Thread } from '../../types'
import { keptDeskChatsFeature } from './keptDeskChats'
import { savedChatsFeature } from './savedChats'

const said = (id: string, more: Partial<Message> = {}): Message => ({
  id,
  role: 'user',
  text: id,
  createdAt: 1,
  ...more,
})
const answered = (id: string, more: Partial<Message> = {}) => said(id, { role: 'assistant', ...more })

const chat = (id: string, messages: Message[], more: Partial<Thread> = {}): Thread => ({
  id,
  projectId: 'p1',
  title: 'Chat',
  createdAt: 1,
  updatedAt: 1,
  messages,
  ...more,
})

function setUp(neighbours: Partial<ThreadNeighbours> = {}) {
  const { ipcMain, openPage } = fakeIpc()
  const dataFolder = temporaryFolder()
  const ownership = createWindowChatOwnership()
  const threads = createThreadStore({ dataFolder, ...createFileQueue() })
  const needs = {
    bridge: createMainBridge(ipcMain),
    isTrustedSender: () => true,
    threads,
    ownership,
    broadcastChatEvent: () => true,
    neighbours: { ...noThreadNeighbours, ...neighbours },
  }
  savedChatsFeature(needs)
  keptDeskChatsFeature(needs)
  const textsIn = async (id: string) =>
    (await threads.readThreadAsync('p1', id))?.messages.map(({ id }) => id)
  return { dir: join(dataFolder, 'threads/p1'), threads, ownership, textsIn, openPage }
}

test('a chat is edited in one window at a time, from its latest copy', async () => {
  const { openPage, ownership, textsIn } = setUp()
  const [one, two] = [openPage(), openPage()]
  await one.tarquen.saveThread(chat('t1', [said('a')]))
  expect((await two.tarquen.loadThread('p1', 't1'))?.messages).toHaveLength(1)
  const inWindowTwo = chat('t1', [said('a'), said('b')])
  const elsewhere = 'open in another Nuvro window'
  await expect(two.tarquen.saveThread(inWindowTwo)).rejects.toThrow(elsewhere)
  await expect(two.tarquen.deleteThread('p1', 't1')).rejects.toThrow(elsewhere)
  await expect(two.tarquen.archiveThread('p1', 't1', true)).rejects.toThrow(elsewhere)
  await expect(two.tarquen.upsertThreadMessage('p1', 't1', said('b'))).rejects.toThrow(elsewhere)
  const card = answered('card', { meta: { kind: 'ambient_answer' } })
  await two.tarquen.upsertThreadMessage('p1', 't1', card)

  await one.tarquen.saveThread(chat('t1', [said('a'), said('c')]))
  expect(await textsIn('t1')).toEqual(['a', 'c', 'card'])
  ownership.close(one.page.id)
  await expect(two.tarquen.saveThread(inWindowTwo)).rejects.toThrow('This chat changed in another window.')
  await two.tarquen.loadThread('p1', 't1')
  await two.tarquen.saveThread(chat('t1', [said('a'), said('c'), said('b')]))
  expect(await textsIn('t1')).toEqual(['a', 'c', 'b', 'card'])
})

test('a window that archives a chat can go on writing in it', async () => {
  const { openPage, threads } = setUp()
  await threads.writeThread(chat('t1', [said('a')]))
  const { tarquen } = openPage()
  await tarquen.loadThread('p1', 't1')
  expect(await tarquen.archiveThread('p1', 't1', true)).toBe(true)
  expect((await threads.readThreadAsync('p1', 't1'))?.archivedAt).toBeGreaterThan(1)
  await tarquen.saveThread(chat('t1', [said('a'), said('b')]))
  expect(await tarquen.deleteThread('p1', 't1')).toBe(true)
  expect(await tarquen.deleteThread('p1', 't1')).toBe(false)
  expect(await tarquen.archiveThread('p1', 't1', true)).toBe(false)
  expect(await tarquen.loadThread('p1', 't1')).toBeNull()
})

test('an unreadable chat is not opened and not lost', async () => {
  const { openPage, dir } = setUp()
  const { tarquen } = openPage()
  mkdirSync(dir, { recursive: true })
  writeFileSync(join(dir, 't1.json'), '[]')
  await expect(tarquen.loadThread('p1', 't1')).rejects.toThrow('Saved conversation is unreadable.')
  expect(readFileSync(join(dir, 't1.json'), 'utf8')).toBe('[]')
})

const room = (messages: Message[], more: Partial<Thread> = {}) =>
  chat('desk_p1_team_ada', messages, { nuvroContext: { teamMember: 'ada' }, ...more })

test("a greeting never empties a member's room, but an empty list does", async () => {
  const { openPage, textsIn } = setUp()
  const { tarquen } = openPage()
  const history = Array.from({ length: 12 }, (_, i) => said(`m${i}`))
  await tarquen.saveThread(room(history))
  for (const text of ["Hi. I'm Nuvro.", " Hi Jo Doe. I'm Nuvro."]) {
    await tarquen.saveThread(room([answered('hi', { text })]))
    expect(await textsIn('desk_p1_team_ada')).toHaveLength(12)
  }
  await tarquen.saveThread(room([]))
  expect(await textsIn('desk_p1_team_ada')).toEqual([])
})

test('a member hears of a new engine and of finished replies, and an idea that was never sent makes no chat', async () => {
  const members = {
    ...noThreadNeighbours.members,
    refreshSavedMemberChoice: vi.fn(),
    scheduleMemberThreadCompaction: vi.fn(),
  }
  const { openPage, dir } = setUp({ members, projects: { projectFolder: async () => '/shop' } })
  const { tarquen } = openPage()
  const idea = { ...room([]), id: 't_member_1', backend: 'codex' } as const
  expect(await tarquen.saveThread(idea)).toMatchObject({ id: 't_member_1', backend: 'codex' })
  expect(readdirSync(dir)).toEqual([])
  expect(members.refreshSavedMemberChoice).not.toHaveBeenCalled()

  await tarquen.saveThread(room([said('a'), answered('b', { pending: true })], { backend: 'codex' }))
  expect(members.refreshSavedMemberChoice.mock.calls).toEqual([['/shop', 'ada']])
  expect(members.scheduleMemberThreadCompaction).not.toHaveBeenCalled()
  for (let save = 0; save < 2; save++) {
    await tarquen.saveThread(room([said('a'), answered('b')], { backend: 'codex' }))
  }
  expect(members.refreshSavedMemberChoice).toHaveBeenCalledOnce()
  expect(members.scheduleMemberThreadCompaction).toHaveBeenCalledOnce()
})

test('an opened chat holds what happened while nobody looked, and can be saved again', async () => {
  const goal = { threadId: 'c1', objective: 'Ship', createdAt: 5, status: 'active' }
  const { openPage, threads, textsIn } = setUp({
    projects: { projectFolder: async () => '/shop' },
    members: {
      ...noThreadNeighbours.members,
      backfillMemberDeskThread: async (_folder, projectId, threadId) =>
        !!(await threads.updateThreadFile(
          projectId,
          threadId,
          stored => stored && { ...stored, messages: [...stored.messages, answered('tick')] },
        )),
    },
    codex: {
      refreshSavedChatGoals: async thread => ({
        ...thread,
        messages: thread.messages.map(message =>
          message.codexGoal ? { ...message, codexGoal: { ...goal, status: 'complete' } } : message,
        ),
      }),
      refreshSavedFleet: async thread => ({
        ...thread,
        messages: thread.messages.map(message => ({ ...message, helpers: [] })),
      }),
    },
  })
  await threads.writeThread(room([said('a'), answered('b', { codexGoal: goal })]))
  const { tarquen } = openPage()
  const opened = await tarquen.loadThread('p1', 'desk_p1_team_ada')
  expect(opened?.messages.map(({ id }) => id)).toEqual(['a', 'b', 'tick'])
  expect(opened?.messages[1]).toMatchObject({ codexGoal: { status: 'complete' }, helpers: [] })
  const saved = await threads.readThreadAsync('p1', 'desk_p1_team_ada')
  expect(saved?.messages[1]?.codexGoal?.status).toBe('complete')

  await tarquen.saveThread({ ...opened!, messages: [...opened!.messages, said('c')] })
  expect(await textsIn('desk_p1_team_ada')).toEqual(['a', 'b', 'tick', 'c'])
})

test('a late save neither brings a deleted chat back nor takes one out of a teammate’s archive', async () => {
  const { openPage, textsIn, threads } = setUp()
  const { tarquen } = openPage()
  await tarquen.saveThread(chat('t1', [said('a')]))
  await tarquen.deleteThread('p1', 't1')
  await expect(tarquen.saveThread(chat('t1', [said('a'), said('b')]))).rejects.toThrow('has been deleted')
  await expect(tarquen.upsertThreadMessage('p1', 't1', said('b'))).rejects.toThrow('has been deleted')
  expect(await textsIn('t1')).toBeUndefined()
  await tarquen.saveThread(chat('t1', [said('new')], { createdAt: Date.now() + 1 }))
  expect(await textsIn('t1')).toEqual(['new'])

  await tarquen.saveThread(room([said('a')]))
  const archived = { memberArchiveId: 'ada-1', memberPreviousArchivedAt: null, archivedAt: 5 }
  await threads.updateThreadFile('p1', 'desk_p1_team_ada', stored => stored && { ...stored, ...archived })
  await tarquen.loadThread('p1', 'desk_p1_team_ada')
  await tarquen.saveThread(room([said('a'), answered('late')]))
  expect(await threads.readThreadAsync('p1', 'desk_p1_team_ada')).toMatchObject(archived)
})

test('a desk starts over and takes its old chat back', async () => {
  const { openPage, textsIn, threads } = setUp()
  const { tarquen } = openPage()
  const desk = 'desk_p1_app_crm'
  expect(await tarquen.keepDeskChat('p1', desk, [answered('note')])).toEqual({ ok: true, keptId: null })

  const awaited = answered('b', { text: '', pending: true })
  await tarquen.saveThread(chat(desk, [said('a'), awaited], { title: '', nuvroContext: { deskKey: desk } }))
  const kept = await tarquen.keepDeskChat('p1', desk, [said('a'), { ...awaited, text: 'Half an answer' }])
  expect(kept).toMatchObject({ ok: true, title: 'Earlier chat' })
  const copy = await threads.readThreadAsync('p1', kept.keptId!)
  expect(copy).toMatchObject({ nuvroContext: { keptFromDesk: desk }, archivedAt: expect.any(Number) })
  expect(copy?.nuvroContext).not.toHaveProperty('deskKey')
  expect(copy?.messages[1]).toMatchObject({ text: 'Half an answer', pending: false })

  await tarquen.saveThread(chat(desk, []))
  await tarquen.saveThread(chat(desk, [said('new')]))
  await expect(tarquen.restoreDeskChat('p1', 'other', kept.keptId!)).rejects.toThrow('no longer saved')
  const restored = await tarquen.restoreDeskChat('p1', desk, kept.keptId!)
  expect(restored.messages.map(({ id }) => id)).toEqual(['a', 'b', 'new'])
  expect(await textsIn(kept.keptId!)).toBeUndefined()
})

test("a long room's earlier messages are read in pages, and stay together when it starts over", async () => {
  const { openPage, textsIn, threads } = setUp()
  const { tarquen } = openPage()
  const desk = 'desk_p1_team_ada'
  const earlier = Array.from({ length: 100 }, (_, i) => said(`e${i}`))
  await threads.writeThread(chat('archive', earlier, { nuvroContext: { keptFromDesk: desk } }))
  await threads.writeThread(
    room([said('e99'), said('a')], { nuvroContext: { teamMember: 'ada', compactedArchiveId: 'archive' } }),
  )
  const page = async (loaded: number, limit?: number) => {
    const { messages, remaining, total } = await tarquen.loadEarlierMessages('p1', desk, loaded, limit)
    return [messages[0]?.id, messages.length, remaining, total]
  }
  expect(await page(0)).toEqual(['e60', 40, 60, 100])
  expect(await page(90)).toEqual(['e0', 10, 0, 100])
  expect(await page(0, 500)).toEqual(['e0', 100, 0, 100])

  expect(await tarquen.keepDeskChat('p1', desk, [said('b')])).toMatchObject({ keptId: 'archive' })
  expect((await textsIn('archive'))?.slice(-3)).toEqual(['e99', 'a', 'b'])
  expect(await page(0)).toEqual([undefined, 0, 0, 0])
})

test('wrong fields of a chat cost only themselves, in a file as in a save', async () => {
  const { openPage, dir } = setUp()
  const { tarquen } = openPage()
  const wrong = {
    title: { a: 1 },
    backend: 5,
    nuvroContext: { teamMember: {} },
    messages: [null, said('a'), { ...answered('b'), text: {}, parts: [null], toolCalls: 'many' }],
    later: 'kept',
  }
  mkdirSync(dir, { recursive: true })
  writeFileSync(join(dir, 't1.json'), JSON.stringify({ ...wrong, id: 7, updatedAt: 'now' }))
  await tarquen.saveThread(chat('t2', [], wrong as never))

  expect(await tarquen.listThreads('p1')).toMatchObject(
    ['t2', 't1'].map(id => ({ id, projectId: 'p1', title: 'Untitled', messageCount: 2 })),
  )
  for (const id of ['t1', 't2']) {
    const { createdAt: _, updatedAt: __, ...thread } = (await tarquen.loadThread('p1', id))!
    const messages = [said('a'), { id: 'b', role: 'assistant', createdAt: 1, parts: [] }]
    expect(thread).toEqual({ id, projectId: 'p1', title: '', nuvroContext: {}, messages, later: 'kept' })
  }
})

test('a window that has the list hears only of the chats that have changed since', async () => {
  const { openPage } = setUp()
  const [one, two] = [openPage(), openPage()]
  for (const id of ['old', 'gone', 'renamed']) await one.tarquen.saveThread(chat(id, [said('a')]))
  const heard: unknown[] = []
  const readList = createListReceiver(async (...asked) => {
    const changes = await two.tarquen.listThreadChanges(...asked)
    heard.push(changes.rows.map(({ id }) => id))
    return changes
  })
  const list = async () => (await readList('p1')).map(({ id, title }) => `${id}: ${title}`)
  expect(await list()).toHaveLength(3)
  expect(await list()).toHaveLength(3)
  await one.tarquen.deleteThread('p1', 'gone')
  await one.tarquen.saveThread(chat('renamed', [said('a')], { title: 'Roses' }))
  expect(await list()).toEqual(['renamed: Roses', 'old: Chat'])
  expect(heard).toEqual([expect.anything(), [], ['renamed']])
})
