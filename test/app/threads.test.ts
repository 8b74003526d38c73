import { readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Thread } from '../../src/types'
import { sharedApplication } from '../support/application'

const chat: Thread = {
  id: 't1',
  projectId: 'p1',
  title: 'One',
  createdAt: 1,
  updatedAt: 1,
  messages: [{ id: 'a', role: 'user', text: 'Hello', createdAt: 1 }],
}

test('a saved chat is a file, a row and found by its words; an unreadable one is told and stays', async () => {
  const app = await sharedApplication()
  const folder = join(app.home, '.tarquen/threads/p1')
  const index = '.chat-summaries-v1.sqlite'
  const list = () => app.inPage(tarquen => tarquen.listThreads('p1'))
  const save = (thread: Thread) => app.inPage((tarquen, thread) => tarquen.saveThread(thread), thread)
  await save(chat)
  const rows = await list()
  expect(rows).toMatchObject([{ id: 't1', title: 'One', messageCount: 1 }])
  expect(readdirSync(folder).sort()).toEqual([index, 't1.json'])
  rmSync(join(folder, index))
  expect(await list()).toEqual(rows)
  const found = await app.inPage(tarquen => tarquen.searchChats({ query: 'hello' }))
  expect(found.results).toMatchObject([{ threadId: 't1', snippet: 'Hello' }])

  writeFileSync(join(folder, 't2.json'), '[]')
  const load = app.inPage(tarquen => tarquen.loadThread('p1', 't2'))
  await expect(load).rejects.toThrow('Saved conversation is unreadable.')
  expect(readdirSync(folder)).toContain('t2.json')

  const messages = Array.from({ length: 12 }, (_, id) => ({ ...chat.messages[0]!, id: `m${id}` }))
  const room = { ...chat, id: 'desk_p1_team_ada', nuvroContext: { teamMember: 'ada' }, messages }
  await save(room)
  const greeting = { id: 'hi', role: 'assistant', text: "Hi. I'm Nuvro.", createdAt: 2 } as const
  expect((await save({ ...room, messages: [greeting] })).messages).toHaveLength(12)
})

test('a second window can not answer in a chat that the first one edits, also over a reload, until that closes', async () => {
  const app = await sharedApplication()
  await app.inPage((tarquen, thread) => tarquen.saveThread(thread), chat)
  await app.page.reload()
  await app.inPage(tarquen => tarquen.newWindow())
  await vi.waitFor(() => expect(app.pages()).toHaveLength(2), 10_000)
  const second = app.pages()[1]!
  await second.waitForFunction('window.tarquen')
  const events = await second.evaluate(`new Promise(resolve => {
    tarquen.onChatEvent(event => resolve([event]))
    tarquen.startCodexChat({ requestId: 'r1', threadId: 't1', message: 'x' })
  })`)
  expect(events).toEqual([
    {
      requestId: 'r1',
      threadId: 't1',
      type: 'error',
      error: 'This chat is open in another Nuvro window. Continue there or start a new chat here.',
    },
  ])
  const state = () => second.evaluate(`tarquen.getChatWindowState({ threadId: 't1' })`)
  expect(await state()).toMatchObject({ editable: false })
  await app.page.close()
  await vi.waitFor(async () => expect(await state()).toMatchObject({ editable: true }), 10_000)
})
