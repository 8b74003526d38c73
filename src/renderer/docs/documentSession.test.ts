import { renameSync, rmSync } from 'node:fs'
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { documentsAtWork } from '../../../test/support/documentsAtWork'
import { createDocumentSession } from './documentSession'

function open() {
  const disk = documentsAtWork({ 'a.md': 'A' })
  const session = createDocumentSession({
    bridge: disk.tarquen,
    path: disk.at('a.md'),
    text: 'A',
    onRenamed() {},
  })
  return { ...disk, session, now: session.state.getState }
}

test.each([
  { onDisk: 'B', typed: 'A', shown: 'B', problem: undefined },
  { onDisk: 'B', typed: 'B', shown: 'B', problem: undefined },
  { onDisk: 'A', typed: 'C', shown: 'C', problem: undefined },
  { onDisk: 'B', typed: 'C', shown: 'C', problem: 'conflict' },
])('$onDisk on disk meets $typed that is still being typed', async ({ onDisk, typed, shown, problem }) => {
  const { session, write, now } = open()
  session.readDraftRef.current = () => {
    session.state.setState({ text: typed })
    return typed
  }
  write('a.md', onDisk)
  await session.checkDisk()
  expect([now().text, now().problem?.kind]).toEqual([shown, problem])
})

test.each([
  ['keepMine', 'mine', ['theirs']],
  ['takeTheirs', 'theirs', ['draft: mine']],
  ['secure', 'theirs', ['draft: mine']],
] as const)('after a conflict, %s loses neither text', async (choice, inFile, kept) => {
  const { session, write, read, history } = open()
  session.edit(() => 'mine')
  write('a.md', 'theirs')
  expect(await session.flush()).toBe(false)
  await session[choice]()
  expect([read('a.md'), await history('a.md')]).toEqual([inFile, kept])
})

test('what was opened or saved is in the history when somebody replaces the file who never saw it', async () => {
  const { session, at, write, history, now } = open()
  write('a.md', 'B')
  await session.checkDisk()
  session.edit(() => 'mine')
  await session.flush()
  write('new.md', 'theirs')
  renameSync(at('new.md'), at('a.md'))
  await session.checkDisk()
  expect(now().text).toBe('theirs')
  await expect.poll(() => history('a.md')).toEqual(['mine', 'B', 'draft: A'])
})

test('a file that is saved elsewhere in an encoding that can be edited is opened for that', async () => {
  const { session, write, now } = open()
  write('a.md', Buffer.from('Größe', 'latin1'))
  await session.checkDisk()
  expect(now()).toMatchObject({ text: 'Größe', readOnly: expect.any(String) })
  write('a.md', 'Größe')
  await session.checkDisk()
  expect(now()).toMatchObject({ text: 'Größe', readOnly: undefined })
})

test('edits of a deleted file hold it open until it is saved again, and go along with a rename', async () => {
  const { session, at, read, now } = open()
  rmSync(at('a.md'))
  session.edit(() => 'mine')
  expect([await session.secure(), now().problem]).toEqual([false, { kind: 'missing' }])
  await session.keepMine()
  session.edit(text => `${text}, and more`)
  await session.rename('b')
  expect([read('b.md'), now().path, await session.secure()]).toEqual(['mine, and more', at('b.md'), true])
})

type Opened = ReturnType<typeof open>

test.each<[string, (opened: Opened) => unknown, string, string[]]>([
  ['go into the file', () => {}, 'mine, typed', ['A']],
  ['follow a save that is under way', ({ session }) => void session.flush(), 'mine, typed', ['mine', 'A']],
  [
    'leave a change from outside alone',
    ({ write }) => write('a.md', 'theirs'),
    'theirs',
    ['draft: mine, typed'],
  ],
  ['bring a deleted file back', ({ at }) => rmSync(at('a.md')), 'mine, typed', []],
])('the last words in a window that closes %s', async (_what, meanwhile, inFile, kept) => {
  const opened = open()
  const { session, closePage, read, history } = opened
  session.edit(() => 'mine')
  session.onTyping(() => 'mine, typed')
  session.handOver()
  meanwhile(opened)
  await setImmediate()
  await closePage()
  expect([read('a.md'), await history('a.md')]).toEqual([inFile, kept])
})

test('edits that were given up stay out of the file when the window closes', async () => {
  const { session, closePage, read } = open()
  session.edit(() => 'mine')
  session.handOver()
  session.discard()
  await setImmediate()
  await closePage()
  expect(read('a.md')).toBe('A')
})
