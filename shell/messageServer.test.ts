import { once } from 'node:events'
import { expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { messageServer } from './messageServer'

const origin = 'http://app.localhost'
const { address, expectLine } = await messageServer()

function call(word: string, from = origin) {
  const socket = new WebSocket(`${address}/${word}`, { origin: from })
  return {
    socket,
    outcome: once(socket, 'open').then(
      () => 'in',
      () => 'out',
    ),
  }
}

test('a line opens once, for its word and its origin, whichever of the two comes first', async () => {
  const heard = vi.fn()
  const early = call('early')
  expectLine('late', origin, heard)
  expect(await call('late', 'https://elsewhere.example').outcome).toBe('out')
  const late = call('late')
  expect(await late.outcome).toBe('in')
  const again = call('late')
  const stranger = call('guessed')

  expectLine('early', origin, heard)
  expect(await early.outcome).toBe('in')
  early.socket.send('["send","hello",[]]')
  await expect.poll(() => heard.mock.calls).toEqual([[['send', 'hello', []]]])
  // Without a handshake, neither of them can send anything.
  expect([again, stranger].map(({ socket }) => socket.readyState)).toEqual([
    WebSocket.CONNECTING,
    WebSocket.CONNECTING,
  ])
  for (const { socket } of [early, late, again, stranger]) socket.terminate()
})
