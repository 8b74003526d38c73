import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import SQLite from 'better-sqlite3'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import type { Message, Thread } from '../../types'
import { createFileQueue } from '../base/files/fileQueue'
import { createThreadStore } from './threadStore'

const said = (text: string, more: Partial<Message> = {}): Message => ({
  id: text,
  role: 'user',
  text,
  createdAt: 1,
  ...more,
})

const chat = (id: string, more: Partial<Thread> = {}): Thread => ({
  id,
  projectId: 'p1',
  title: id,
  createdAt: 1,
  updatedAt: 1,
  messages: [said('Hello')],
  ...more,
})

/** A second call with the same folder is the application's next start. */
function open(dataFolder = temporaryFolder()) {
  const store = createThreadStore({ dataFolder, ...createFileQueue() })
  const dir = join(dataFolder, 'threads/p1')
  const save = async (...threads: Thread[]) => {
    for (const thread of threads) await store.updateThreadFile('p1', thread.id, () => thread)
  }
  const titles = async () => (await store.listThreadsAsync('p1')).map(({ title }) => title)
  return { ...store, dataFolder, dir, save, titles }
}

test('changes of a chat build on each other, and one that fails leaves it as it was', async () => {
  const { updateThreadFile, readThreadAsync } = open()
  const add = (text: string) =>
    updateThreadFile('p1', 't1', stored => {
      if (text === 'bad') throw new Error('refused')
      return { ...chat('t1'), messages: [...(stored?.messages ?? []), said(text)] }
    })
  const [first, bad, last] = await Promise.allSettled([add('one'), add('bad'), add('two')])
  expect([first.status, bad.status, last.status]).toEqual(['fulfilled', 'rejected', 'fulfilled'])
  expect((await readThreadAsync('p1', 't1'))?.messages.map(({ text }) => text)).toEqual(['one', 'two'])
  expect(await updateThreadFile('p1', 't1', () => null)).toBeNull()
})

test('a text that is null is none, for whoever draws the chat', async () => {
  const { dir, readThreadAsync } = open()
  mkdirSync(dir, { recursive: true })
  const messages = [{ ...said('Hello'), text: null }, said('You?')]
  writeFileSync(join(dir, 't1.json'), JSON.stringify({ ...chat('t1'), messages }))
  expect((await readThreadAsync('p1', 't1'))?.messages.map(({ text }) => text)).toEqual([undefined, 'You?'])
})

test('a change can be refused by what is stored, before it is made', async () => {
  const { updateThreadFile, save } = open()
  await save(chat('t1'))
  const update = vi.fn()
  const refuse = (stored: Thread | null) => Promise.reject(new Error(`Not ${stored?.title}.`))
  await expect(updateThreadFile('p1', 't1', update, undefined, refuse)).rejects.toThrow('Not t1.')
  expect(update).not.toHaveBeenCalled()
})

test.each(['../x', 'a/b', '.hidden', '..', ''])('no file is touched for the id "%s"', async id => {
  const { updateThreadFile, readThreadAsync, deleteThreadFile, dataFolder } = open()
  expect(await updateThreadFile('p1', id, () => chat('t1'))).toBeNull()
  expect(await updateThreadFile(id, 't1', () => chat('t1'))).toBeNull()
  expect(await readThreadAsync('p1', id, { strict: true })).toBeNull()
  expect(await deleteThreadFile('p1', id)).toBe(false)
  expect(readdirSync(dataFolder)).toEqual([])
})

test('a file without a chat in it is told, and kept aside as long as the chat that replaces it', async () => {
  const { readThreadAsync, updateThreadFile, deleteThreadFile, dir, save } = open()
  mkdirSync(dir, { recursive: true })
  writeFileSync(join(dir, 't1.json'), '[]')
  await expect(readThreadAsync('p1', 't1', { strict: true })).rejects.toThrow(
    'Saved conversation is unreadable.',
  )
  expect(await readThreadAsync('p1', 't1')).toBeNull()
  await updateThreadFile('p1', 't1', () => null)
  expect(readdirSync(dir)).toEqual(['t1.json'])

  await save(chat('t1'))
  const [aside] = readdirSync(dir).filter(name => name.startsWith('t1.json.unreadable-'))
  expect(readFileSync(join(dir, aside!), 'utf8')).toBe('[]')
  await deleteThreadFile('p1', 't1')
  expect(readdirSync(dir)).toEqual([])
})

test('a damaged step costs a reply only that step', async () => {
  const { readThreadAsync, dir, save } = open()
  await save(chat('t1'))
  const parts = [
    { id: 'a', type: 'text', text: 'Done.' },
    { id: 'b', type: 'tool', tool: 7 },
    { id: 'c', type: 'text', text: null },
    { id: 'd', type: 'tool', tool: { label: null } },
    { id: 'e', type: 'tool', tool: { label: 'Asked', choices: [{ question: 'Which bed?' }] } },
    { id: 'f', type: 'tool', tool: { label: 'Asked Codex', handoff: {} } },
    null,
  ]
  const toolCalls = parts.map(part => part?.tool)
  const reply = { ...said('Hello'), parts, toolCalls, failure: 7 }
  writeFileSync(join(dir, 't1.json'), JSON.stringify({ messages: [reply] }))
  expect((await readThreadAsync('p1', 't1'))?.messages).toEqual([
    { ...said('Hello'), parts: parts.slice(0, 1), toolCalls: [] },
  ])
})

test('a save that finds no place for its chat fails', async () => {
  const { dataFolder, save, writeThread } = open()
  writeFileSync(join(dataFolder, 'threads'), 'in the way')
  await expect(save(chat('t1'))).rejects.toThrow("can't be written")
  await writeThread(chat('t1'))
})

test('a list tells the latest chat first and leaves out what it can not read', async () => {
  const { listThreadsAsync, dir, dataFolder, save, titles } = open()
  expect(await listThreadsAsync('p1')).toEqual([])
  expect(existsSync(dir)).toBe(false)

  const goal = { threadId: 'c1', objective: ` ${'Ship it. '.repeat(9)}`, status: 'active' }
  await save(
    chat('old'),
    chat('new', { updatedAt: 3, archivedAt: 3 }),
    chat('goal', { updatedAt: 2, messages: [said('a', { codexGoal: goal }), said('b')] }),
    chat('t_member_1', {
      title: 'Working with ada',
      nuvroContext: { teamMember: 'ada' },
      messages: [said(' Paint the door. ')],
    }),
    chat('failed', { messages: [said('a'), said('b', { role: 'assistant', turnOutcome: 'failed' })] }),
  )
  writeFileSync(join(dir, 'broken.json'), '{')
  const list = await listThreadsAsync('p1')
  expect(list.slice(0, 2).map(({ title }) => title)).toEqual(['new', 'Ship it. '.repeat(9).slice(0, 60)])
  expect(list.map(({ title }) => title).sort()).toContain('Paint the door.')
  expect(list.find(({ id }) => id === 'failed')).toMatchObject({ messageCount: 2, lastTurn: 'failed' })
  expect(list).toHaveLength(5)
  expect(await titles()).toEqual(list.map(({ title }) => title))
  const nextStart = open(dataFolder)
  await nextStart.listThreadsAsync('p1')
  expect(nextStart.attention.entries(), 'still waits for the person').toEqual([['failed', 'failed']])
})

test('a list follows every change, our own and those made from outside', async () => {
  const { dir, save, titles, deleteThreadFile } = open()
  await save(chat('t1'), chat('t2', { updatedAt: 2 }))
  expect(await titles()).toEqual(['t2', 't1'])
  await save(chat('t1', { title: 'Named', updatedAt: 3 }))
  expect(await titles()).toEqual(['Named', 't2'])
  writeFileSync(join(dir, 't2.json'), JSON.stringify(chat('t2', { title: 'Edited' })))
  expect(await titles()).toEqual(['Named', 'Edited'])
  await deleteThreadFile('p1', 't1')
  expect(await titles()).toEqual(['Edited'])
  rmSync(dir, { recursive: true })
  mkdirSync(dir)
  expect(await titles()).toEqual([])
  writeFileSync(join(dir, 't3.json'), JSON.stringify(chat('t3')))
  expect(await titles()).toEqual(['t3'])
})

test('nothing of a deleted chat stays in the index', async () => {
  const { dir, save, deleteThreadFile, listThreadsAsync } = open()
  await save(chat('kept', { backend: 'codex' }), chat('gone', { title: 'My dentist', backend: 'codex' }))
  await listThreadsAsync('p1')
  const indexed = () => readFileSync(join(dir, '.chat-summaries-v1.sqlite'), 'latin1')
  expect(indexed()).toContain('My dentist')
  await deleteThreadFile('p1', 'gone')
  await expect.poll(indexed).not.toContain('My dentist')
})

test('a deleted chat no longer waits for the person', async () => {
  const { save, deleteThreadFile, attention } = open()
  await save(chat('t1', { messages: [said('Which?', { role: 'assistant', turnOutcome: 'needs_you' })] }))
  expect(attention.entries()).toEqual([['t1', 'needs_you']])
  await deleteThreadFile('p1', 't1')
  expect(attention.entries()).toEqual([])
})

test('the index saves a start the reading, holds no memory of a room and changes nothing when it is lost', async () => {
  const { dataFolder, dir, save, listThreadsAsync } = open()
  const nextStart = () => open(dataFolder).listThreadsAsync('p1')
  await save(
    chat('plain', { updatedAt: 5, backend: 'codex' }),
    chat('room', { updatedAt: 4, nuvroContext: { teamMember: 'ada', compressedBrief: 'secret' } }),
    chat('desk', { updatedAt: 3, nuvroContext: { teamMember: 'ada', deskKey: 'desk' } }),
  )
  const list = await listThreadsAsync('p1')
  const indexFile = join(dir, '.chat-summaries-v1.sqlite')
  const indexed = () => {
    const db = new SQLite(indexFile)
    const files = db.prepare('SELECT file FROM summaries ORDER BY file').pluck().all()
    db.close()
    return files
  }
  expect(indexed()).toEqual(['desk.json', 'plain.json'])
  rmSync(indexFile)
  expect(await listThreadsAsync('p1')).toEqual(list)
  expect(indexed()).toEqual(['desk.json', 'plain.json'])
  expect(await nextStart()).toEqual(list)

  // A row counts for one version of its file only. Whoever writes the chat writes the row too.
  await save(chat('plain', { updatedAt: 5, title: 'written' }))
  const db = new SQLite(indexFile)
  const rename = db.prepare(`UPDATE summaries SET data = replace(CAST(data AS TEXT), '"written"', '"indexed"')
    WHERE CAST(data AS TEXT) ->> 'title' = 'written'`)
  await vi.waitFor(() => expect(rename.run().changes).toBe(1))
  db.close()
  expect((await nextStart())[0]?.title).toBe('indexed')
  utimesSync(join(dir, 'plain.json'), 1, 1)
  rmSync(join(dir, 'desk.json'))
  expect((await nextStart()).map(({ title }) => title)).toEqual(['written', 'room'])
  expect(indexed()).toEqual(['plain.json'])

  for (const harm of [
    () => rmSync(indexFile),
    () => writeFileSync(indexFile, 'no database at all'.repeat(99)),
  ]) {
    harm()
    expect((await nextStart()).map(({ title }) => title)).toEqual(['written', 'room'])
  }
  await nextStart()
  expect(indexed(), 'a broken index is made anew').toEqual(['plain.json'])
})

test('the latest chats come without a look at the others, also those written since the last list', async () => {
  const { dataFolder, dir, save, listThreadsAsync, listLatestThreads } = open()
  await save(...[1, 2, 3, 4, 5].map(updatedAt => chat(`t${updatedAt}`, { updatedAt })))
  expect(await listLatestThreads('p1', 4), 'nothing is known yet').toEqual([])
  await listThreadsAsync('p1')
  await save(chat('t1', { title: 'Taken up', updatedAt: 7 }), chat('t2', { updatedAt: 9, archivedAt: 9 }))
  await save(chat('new', { updatedAt: 8 }))
  writeFileSync(join(dir, 't5.json'), JSON.stringify(chat('t5', { title: 'Edited', updatedAt: 5 })))
  rmSync(join(dir, 't4.json'))

  const nextStart = open(dataFolder)
  const latest = await nextStart.listLatestThreads('p1', 4)
  expect(latest.map(({ title }) => title)).toEqual(['new', 'Taken up', 'Edited'])
  expect(await nextStart.titles()).toEqual(['t2', 'new', 'Taken up', 'Edited', 't3'])
})

test('what a crash left beside the chats is cleared once nobody can be writing it', async () => {
  const { dir, save, listThreadsAsync } = open()
  await save(chat('t1'))
  const minutesAgo = (minutes: number) => Date.now() / 1000 - minutes * 60
  for (const [name, age] of [
    ['t1.json.12.0a1b2c3d4e5f.tmp', 11],
    ['t2.json.12.0a1b2c3d4e5f.tmp', 9],
    ['t3.json.12.ABC.tmp', 11],
  ] as const) {
    writeFileSync(join(dir, name), '{')
    utimesSync(join(dir, name), minutesAgo(age), minutesAgo(age))
  }
  expect(await listThreadsAsync('p1')).toHaveLength(1)
  await vi.waitFor(() => expect(readdirSync(dir)).not.toContain('t1.json.12.0a1b2c3d4e5f.tmp'))
  expect(readdirSync(dir).filter(name => name.endsWith('.tmp'))).toHaveLength(2)
})
