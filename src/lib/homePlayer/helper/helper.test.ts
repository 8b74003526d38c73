import { expect, test } from 'vitest'
import { PATIENT, readyPlayer } from '../../../../test/support/homePlayerAtWork'
import { isPidAlive } from '../../base/process/processIdentity'
import type { HomePlayer } from '../homePlayer'

const SLOW = { timeout: 60_000 }
const UNHURRIED = { timeoutMs: 30_000 }

function ask(player: HomePlayer, content: string) {
  const pieces: string[] = []
  return {
    pieces,
    ...player.answer({ messages: [{ role: 'user', content }], onDelta: piece => pieces.push(piece) }),
  }
}

test('an answer is tried once more, by a process of its own, only before its first word', SLOW, async () => {
  const limits = { loadMs: 180_000, killGraceMs: 100 }
  const { player, newPlayer, behave, calls } = await readyPlayer({ limits })
  behave({ serve: 'dies', replies: [{ text: 'Good morning.' }] })
  const cold = ask(player, 'Hello')
  expect([(await cold.done).path, cold.pieces]).toEqual(['cold', ['Good', ' morning.']])

  behave({ replies: [{ text: 'Good', dies: true }] })
  await expect(ask(player, 'Hello').done).rejects.toThrow('helper exited 3')
  expect(calls('chat')).toHaveLength(1)

  behave({ serve: 'dies', chat: 'says nothing' })
  await expect(ask(player, 'Hello').done).rejects.toThrow('home player exited 0')

  behave({ serve: 'hangs' })
  limits.loadMs = 200
  expect((await ask(newPlayer(), 'Hello').done).path).toBe('cold')
})

test('a stop keeps the model loaded, and a hung helper is killed', SLOW, async () => {
  const { player, behave, calls } = await readyPlayer({ limits: { killGraceMs: 100, cancelMs: 3000 } })
  behave({ replies: [{ when: 'long', hangs: true }] })
  async function stopHalfWay(duringIt = () => {}) {
    const long = ask(player, 'A long one')
    await expect.poll(() => long.pieces, PATIENT).not.toEqual([])
    duringIt()
    long.child.kill()
    await expect(long.done).rejects.toMatchObject({ message: 'stopped', signal: 'SIGTERM' })
  }
  await stopHalfWay()
  expect([(await ask(player, 'Hello').done).path, calls('serve').length]).toEqual(['warm', 1])
  await stopHalfWay(() => process.kill(calls('serve')[0]!.pid, 'SIGSTOP'))
  await expect.poll(() => player.warmState().running, PATIENT).toBe(false)

  behave({ serve: 'ignores TERM' })
  const waiting = ask(player, 'Hello')
  await expect.poll(() => calls('serve'), PATIENT).toHaveLength(2)
  waiting.child.kill()
  await expect(waiting.done).rejects.toThrow('stopped')
  await player.stopWarm()
  await expect.poll(() => isPidAlive(calls('serve')[1]!.pid), PATIENT).toBe(false)
  expect(calls('chat')).toEqual([])
})

test('an idle helper stops by itself', SLOW, async () => {
  const { player } = await readyPlayer({ idleMs: 50 })
  expect(await player.prewarm()).toBe(true)
  await expect.poll(() => player.warmState().running, PATIENT).toBe(false)
})

test(
  'only a clear verdict in time holds a message, and only a clear yes clears a sentence',
  SLOW,
  async () => {
    const { player, behave, requests } = await readyPlayer({
      primeMessages: async () => [{ role: 'system', content: 'Read ahead' }],
    })
    behave({
      replies: [
        { kind: 'private', when: 'loan', text: ' private.' },
        { kind: 'private', when: 'odd', text: 'Perhaps' },
        { kind: 'private', when: 'silent', hangs: true },
        { kind: 'reason', text: '**ADDED 3, 2, 2, 7**' },
        { kind: 'verify', when: 'Thanks', text: '"Yes, it is fine' },
      ],
    })
    const checked = await player.checkPrivate(`loan${'x'.repeat(10_000)}`, UNHURRIED)
    expect(checked).toMatchObject({ private: true, outcome: 'checked', warm: false })
    expect(requests('private')[0]?.messages[1]?.content).toHaveLength(4021)
    expect(await player.checkPrivate('odd', UNHURRIED)).toMatchObject({ private: false, outcome: 'unclear' })
    expect(await player.checkPrivate('silent', { timeoutMs: 50 })).toMatchObject({
      private: false,
      outcome: 'slow',
      warm: true,
    })
    expect(await player.checkReason('say no', 'No.\nI am busy. Thanks!', UNHURRIED)).toMatchObject({
      added: [1],
    })
    expect([player.warmState().primed, requests('prime').length]).toEqual([true, 4])
  },
)
