import { expect, test, vi } from 'vitest'
import { fakeWindow } from '../../../../test/support/fakeWindow'
import { createChatBroadcast } from './chatBroadcast'
import { createSendFailures } from './sendFailures'

test('an event for a chat goes to every window, past those that have gone', () => {
  const windows = [fakeWindow(), fakeWindow(), fakeWindow()]
  const sendChatEvent = vi.fn(page => page === windows[1]?.webContents)
  const broadcastChatEvent = createChatBroadcast({ windows: () => windows, sendChatEvent })
  expect(broadcastChatEvent({ type: 'end', requestId: 'r1' })).toBe(true)
  expect(sendChatEvent).toHaveBeenCalledTimes(3)
  windows.length = 0
  expect(broadcastChatEvent({ type: 'end', requestId: 'r1' })).toBe(false)
})

test('a window that has gone is logged once for each turn in ten minutes', () => {
  let time = 0
  const logTelemetry = vi.fn()
  const { logSendFailure, clearRendererSendFailure } = createSendFailures({ logTelemetry, now: () => time })
  const fail = (requestId?: string) => {
    logSendFailure({ requestId, type: 'thread-message' }, 'sender_destroyed')
    return logTelemetry.mock.calls.length
  }
  expect([fail('r1'), fail('r1'), fail(), fail()]).toEqual([1, 1, 2, 2])
  expect(logTelemetry).toHaveBeenLastCalledWith('renderer_send_failed', {
    requestId: null,
    backend: null,
    reason: 'sender_destroyed',
  })
  time = 600_000
  expect(fail('r1')).toBe(2)
  time = 600_001
  expect(fail('r1')).toBe(3)
  clearRendererSendFailure('r1')
  expect(fail('r1')).toBe(4)
})
