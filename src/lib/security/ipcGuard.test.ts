import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { fakeWindow } from '../../../test/support/fakeWindow'
import { HUMAN_INTENT_REQUIRED, instrumentIpcMain, type MessageEndpoint } from './ipcGuard'
import type { PageMessage } from './pages'
import { createStallAttribution } from './stallAttribution'

type Listener = (message: PageMessage, ...values: unknown[]) => unknown

function guardedEndpoint(authorize: () => Promise<boolean> | null = () => null) {
  const handlers = new Map<string, Listener>()
  const endpoint = Object.assign(new EventEmitter(), {
    handle: (channel: string, listener: Listener) => void handlers.set(channel, listener),
  })
  const isTrustedSender = vi.fn(() => true)
  const ipcMain = instrumentIpcMain(endpoint, {
    stalls: createStallAttribution(),
    isTrustedSender,
    authorize,
  })
  const { message, sent } = fakeWindow()
  const request = async (channel: string, ...values: unknown[]) => handlers.get(channel)!(message, ...values)
  return { ipcMain, isTrustedSender, message, sent, request }
}

test('an untrusted request is rejected, an untrusted message dropped, and neither reaches its handler', async () => {
  const { ipcMain, isTrustedSender, message, request } = guardedEndpoint()
  const handler = vi.fn((_: PageMessage, value: unknown) => `got ${value}`)
  ipcMain.handle('ask', handler)
  ipcMain.addListener('tell', handler)
  ipcMain.prependListener('tell', handler)

  isTrustedSender.mockReturnValue(false)
  await expect(request('ask', 1)).rejects.toThrow('Untrusted window.')
  ipcMain.emit('tell', message, 1)
  expect(handler).not.toHaveBeenCalled()

  isTrustedSender.mockReturnValue(true)
  expect(await request('ask', 1)).toBe('got 1')
  ipcMain.emit('tell', message, 1)
  expect(handler).toHaveBeenCalledTimes(3)
})

test('a listener can be listed, removed and put behind another one as if it were not guarded', () => {
  const { ipcMain, message } = guardedEndpoint()
  const start = vi.fn()
  ipcMain.on('chat-start', start)
  const [listed] = ipcMain.listeners('chat-start') as Listener[]
  ipcMain.removeListener('chat-start', listed!)
  ipcMain.emit('chat-start', message)
  expect(start).not.toHaveBeenCalled()
  ipcMain.on('chat-start', (message: PageMessage) => listed!(message))
  ipcMain.emit('chat-start', message)
  expect(start).toHaveBeenCalledTimes(1)
})

test.each(['once', 'handleOnce'] as const)('%s() would bypass the guard and is refused at once', name => {
  const ipcMain: MessageEndpoint = guardedEndpoint().ipcMain
  expect(() => ipcMain[name]?.('x', () => {})).toThrow('would bypass the request guard')
})

test.each([
  ['the person allows it', async () => true, true, 'done'],
  ['the person cancels', async () => false, true, HUMAN_INTENT_REQUIRED],
  ['the question fails', async () => Promise.reject(new Error('no display')), true, HUMAN_INTENT_REQUIRED],
  ['the page moves away meanwhile', async () => true, false, HUMAN_INTENT_REQUIRED],
])('a request that needs an answer waits for it: %s', async (_, authorize, trustedAfterwards, result) => {
  const { ipcMain, isTrustedSender, request } = guardedEndpoint(authorize)
  const handler = vi.fn(() => 'done')
  ipcMain.handle('run', handler)
  isTrustedSender.mockReturnValueOnce(true).mockReturnValueOnce(trustedAfterwards)
  expect(await request('run')).toEqual(result)
  expect(handler).toHaveBeenCalledTimes(result === 'done' ? 1 : 0)
})

test('a chat whose start was not allowed hears of it and ends', async () => {
  const { ipcMain, message, sent } = guardedEndpoint(async () => false)
  ipcMain.on('start', () => {})
  ipcMain.emit('start', message, { requestId: 'r1', threadId: 't1', message: 'Hello' })
  await vi.waitFor(() => expect(sent).toHaveLength(2))
  const chat = { requestId: 'r1', threadId: 't1' }
  expect(sent).toEqual([
    ['tarquen:chat-event', { ...chat, type: 'error', error: HUMAN_INTENT_REQUIRED.error }],
    ['tarquen:chat-event', { ...chat, type: 'end' }],
  ])
})
