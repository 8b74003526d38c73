import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { Message, WaitingMessage } from '../../../types'
import { createChatDrafts } from './chatDrafts'
import { createDraftFiles } from './draftFiles'
import { windowsOwnKey } from './draftKey'

const key = 'p:t'
const waiting = (id: string): WaitingMessage => ({ id, text: id, attachments: [], options: {} })
const words = (text: string) => ({ text, attachments: [] })
const turn = { projectId: 'p', threadId: 't', messages: [], updatedAt: 1 }

function setUp(folder = join(temporaryFolder(), 'drafts'), inChat: Partial<Message>[] = []) {
  const files = createDraftFiles(folder)
  const start = () => createChatDrafts({ files, readMessages: async () => inChat as Message[] })
  return { folder, files, start }
}

test('a message that waits outlasts a kill, and is gone once its chat has it', async () => {
  const { folder, start } = setUp()
  await start().keep({ key, queued: [waiting('a'), waiting('b'), waiting('c')] }, 1)
  writeFileSync(join(folder, 'torn.json'), '{"key": "p:')
  const inChat = [{ id: 'a', joinedIds: ['b'] }]
  expect(await setUp(folder, inChat).start().list()).toEqual([{ key, queued: [waiting('c')] }])
})

test('one write takes along what is typed meanwhile, and a record without content has no file', async () => {
  const { folder, files, start } = setUp()
  const write = vi.spyOn(files, 'write')
  const drafts = start()
  const kept = [...'Hello'].map((_, end) => drafts.keep({ key, unsent: words('Hello'.slice(0, end + 1)) }, 1))
  await drafts.list()
  await drafts.writeAll()
  await Promise.all(kept)
  expect(write).toHaveBeenCalledTimes(1)
  expect(await start().list()).toMatchObject([{ unsent: { text: 'Hello' } }])

  await drafts.keep({ key, unsent: words(''), queued: [], turn: null }, 1)
  expect(readdirSync(folder)).toEqual([])
})

test('a reply that was cut off goes to one window', async () => {
  const drafts = setUp().start()
  void drafts.keep({ key, turn }, 1)
  expect(await Promise.all([drafts.takeTurns(2), drafts.takeTurns(2, key)])).toEqual([[], null])
  drafts.windowClosed(1)
  const taken = await Promise.all([drafts.takeTurns(2, key), drafts.takeTurns(3)])
  expect(taken).toEqual([[turn], []])
  // Window 1 tells of the turn's end too late.
  void drafts.keep({ key, turn: null }, 1)
  expect(await drafts.takeTurns(2)).toEqual([turn])
  await drafts.remove(key)
  expect(await drafts.takeTurns(2)).toEqual([])
})

test('what a full disk refuses is told, and written once it has room, also if its window is closed by then', async () => {
  const { files, start } = setUp()
  vi.spyOn(files, 'write').mockRejectedValueOnce(new Error('ENOSPC: no space left on device, write'))
  const drafts = start()
  await expect(drafts.keep({ key, queued: [waiting('a')] }, 1)).rejects.toThrow('ENOSPC')
  await drafts.writeAll()
  expect(await start().list()).toHaveLength(1)
})

test('what comes while the drafts can’t be read stays until they can', async () => {
  const { files, start } = setUp()
  vi.spyOn(files, 'readAll').mockRejectedValueOnce(new Error('EIO: i/o error, scandir'))
  const drafts = start()
  await expect(drafts.keep({ key, queued: [waiting('a')] }, 1)).rejects.toThrow('EIO')
  await Promise.all([drafts.keep({ key }, 1), drafts.list().then(drafts.writeAll)])
  expect(await start().list()).toHaveLength(1)
})

test('the windows in which something was left are known after a restart, the latest first', async () => {
  const { start } = setUp()
  const drafts = start()
  const leave = (owner: string, writtenAt: number) =>
    drafts.keep({ key: windowsOwnKey(owner, 'mail:'), unsent: { ...words('Dear Maya'), writtenAt } }, 1)
  await Promise.all([
    leave('early', 1),
    leave('late', 3),
    leave('between', 2),
    drafts.keep({ key, unsent: words('Hi') }, 1),
  ])
  expect(await start().owners()).toEqual(['late', 'between', 'early'])
})
