import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { channelOf } from '../../../../bridge/kinds'
import { members } from '../../../../bridge/members'
import type { ChatEventEnvelope } from '../../../types'
import { CHAT_START_CHANNELS, protectWindowChatHandlers } from './chatStartGuard'
import { createWindowChatOwnership } from './windowChatOwnership'

let pages = 0

/** A window's page that starts chats with Codex; `codex` stands for that engine's lane. */
function setUp(codex: (...start: unknown[]) => unknown) {
  const ipcMain = new EventEmitter()
  for (const name of CHAT_START_CHANNELS) {
    ipcMain.on(`tarquen:${name}`, name === 'codex-chat-start' ? codex : () => {})
  }
  const ownership = createWindowChatOwnership()
  const events: ChatEventEnvelope[] = []
  const abort = vi.fn()
  protectWindowChatHandlers({
    ipcMain,
    ownership,
    isTrustedSender: ({ sender }) => sender.getURL() !== 'https://elsewhere.example',
    sendChatEventDirect: (_page, event) => events.push(event),
    abort,
  })
  const openPage = (url = 'file:///app/index.html') =>
    Object.assign(new EventEmitter(), { id: ++pages, getURL: () => url })
  const start = (sender: object, payload?: object) =>
    ipcMain.emit('tarquen:codex-chat-start', { sender }, payload)
  return { ownership, events, abort, openPage, start }
}

test('a turn begins only in a chat that its window may change', () => {
  const lane = vi.fn()
  const { events, openPage, start } = setUp(lane)
  const [one, two] = [openPage(), openPage()]
  start(one, { requestId: 'r1', threadId: 't1' })
  start(two, { requestId: 'r2', threadId: 't1' })
  start(two, { requestId: 'r3' })
  start(openPage('https://elsewhere.example'), { requestId: 'r4' })
  start(one)
  start(one, { requestId: { toString: 0 } })
  expect(lane.mock.calls.map(([, { requestId }]) => requestId)).toEqual(['r1', 'r3'])
  expect(events).toEqual([
    {
      requestId: 'r2',
      threadId: 't1',
      type: 'error',
      error: 'This chat is open in another Nuvro window. Continue there or start a new chat here.',
    },
    expect.objectContaining({ type: 'error', error: 'This chat request is already active or invalid.' }),
    expect.objectContaining({ type: 'error', requestId: '' }),
  ])
})

test.each([
  [
    'throws',
    () => {
      throw new Error('No such model.')
    },
    'No such model.',
  ],
  ['rejects', () => Promise.reject(), 'The reply could not start.'],
])('a lane that %s gives the chat back', async (_, lane, error) => {
  const { ownership, events, openPage, start } = setUp(lane)
  const page = openPage()
  start(page, { requestId: 'r1', conversationId: 'c1' })
  await vi.waitFor(() => expect(events).toEqual([{ requestId: 'r1', threadId: 'c1', type: 'error', error }]))
  expect(ownership.state(page.id, 'c1')).toMatchObject({ active: false, editable: true })
  expect(page.listenerCount('destroyed')).toBe(0)
})

test('a turn whose window closes while it is prepared is stopped until its lane has settled', async () => {
  let settle = () => {}
  const { abort, openPage, start } = setUp(() => new Promise<void>(resolve => (settle = resolve)))
  const page = openPage()
  start(page, { requestId: 'r1', threadId: 't1' })
  page.emit('destroyed')
  expect(abort.mock.calls).toEqual([['r1']])
  await vi.waitFor(() => expect(abort.mock.calls.length).toBeGreaterThan(2))
  settle()
  await new Promise(setImmediate)
  const stops = abort.mock.calls.length
  await new Promise(resolve => setTimeout(resolve, 120))
  expect(abort.mock.calls.length).toBe(stops)
})

test('every message that starts a chat is guarded, and a lane that is missing or there twice is found at once', () => {
  const starts = Object.entries(members).filter(([, member]) => 'startsChat' in member && member.startsChat)
  expect(CHAT_START_CHANNELS.map(name => `tarquen:${name}`).sort()).toEqual(
    starts.map(([name, member]) => channelOf(name, member)).sort(),
  )
  const ipcMain = new EventEmitter().on('tarquen:chat-start', () => {})
  const needs = {
    ipcMain,
    ownership: createWindowChatOwnership(),
    isTrustedSender: () => true,
    sendChatEventDirect: () => {},
    abort: () => {},
  }
  expect(() => protectWindowChatHandlers(needs)).toThrow(
    'Expected one chat handler for tarquen:business-chat-start.',
  )
})
