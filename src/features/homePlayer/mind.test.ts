import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { PATIENT, playerAtWork, readyPlayer } from '../../../test/support/homePlayerAtWork'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { isPidAlive } from '../../lib/base/process/processIdentity'
import type { HomePlayer } from '../../lib/homePlayer/homePlayer'
import { createLocalMind } from '../../lib/homePlayer/mind/localMind'
import { registerMindIpc } from './mind'

const FAILED = { ok: false, error: 'Olni could not finish on this Mac. Please try again.' }

function mindOn({ installation }: HomePlayer, { turnLimitMs = 30_000, idleMs = 30_000 } = {}) {
  const { bridge, tarquen } = fakeBridge()
  const [log, broadcast, isTrustedSender] = [vi.fn(), vi.fn(), vi.fn(() => true)]
  const installed = { ...installation, idleMs, machine: { platform: 'darwin', arch: 'arm64' } } as const
  const create = () => createLocalMind({ dir: join(temporaryFolder(), 'mind'), installed, turnLimitMs })
  const mind = registerMindIpc({ bridge, isTrustedSender, log, broadcast, create })
  onTestFinished(mind.close)
  return { mind, tarquen, log, broadcast, isTrustedSender }
}

test('without a model an idea is still kept, and every failure has the same words', async () => {
  const { tarquen, log, isTrustedSender } = mindOn((await playerAtWork()).player)
  const { card } = await tarquen.mindAdd({ said: 'Share the tools' })
  expect(card).toMatchObject({ shape: 'stack', labels: ['Idea', 'Next step'], confidence: 0.2 })

  expect(await tarquen.mindAdd({ said: 'x'.repeat(8001) })).toEqual(FAILED)
  expect(await tarquen.mindVote({ id: 'unknown', vote: 'keep' })).toEqual(FAILED)
  expect(await tarquen.mindAsk({ id: card!.id, question: 'How?', requestId: 'r' })).toEqual(FAILED)
  expect(log.mock.calls.map(([kind]) => kind)).toEqual([
    'mind_card',
    'mind_error',
    'mind_error',
    'mind_error',
  ])
  expect(JSON.stringify(log.mock.calls)).not.toContain('tools')
  isTrustedSender.mockReturnValue(false)
  expect(await tarquen.mindList()).toEqual({ ok: false, error: 'Mind is unavailable in this window.' })
})

test('windows and private listening share one helper, which a quit waits for', async () => {
  const { player, calls } = await readyPlayer()
  const { mind, tarquen, log, broadcast } = mindOn(player)
  const listening = await mind.ambient()
  await listening.addIdea('Share garden tools', { at: '09:00' })
  await listening.close()
  expect([broadcast.mock.calls.length, log.mock.calls]).toEqual([1, []])

  const { id, labels } = (await tarquen.mindList()).cards![0]!
  expect(labels).toEqual(['Share', 'Garden', 'Tools'])
  let streamed = ''
  tarquen.onMindText(({ text }) => {
    streamed += text
  })
  const ask = () => tarquen.mindAsk({ id, question: 'How?', requestId: 'r' })
  expect(await Promise.all([ask(), ask()])).toEqual([{ ok: true, answer: streamed }, FAILED])

  const helpersAlive = () => calls('serve').map(({ pid }) => isPidAlive(pid))
  await mind.unloadModel()
  expect([helpersAlive(), await ask()]).toMatchObject([[false], { ok: true }])
  await mind.close()
  expect(helpersAlive()).toEqual([false, false])
  expect(await tarquen.mindList()).toEqual(FAILED)
  await expect(mind.ambient()).rejects.toThrow('Mind is closing.')
})

test('a helper that hangs is ended, and the idea becomes a plain card', async () => {
  const { player, behave, calls } = await readyPlayer()
  behave({ replies: [{ kind: 'card', text: '{"shape":"loop"}', hangs: true }] })
  const { card } = await mindOn(player, { turnLimitMs: 1000 }).tarquen.mindAdd({ said: 'Share the tools' })
  expect(card).toMatchObject({ shape: 'stack', sentence: 'Share the tools' })
  await expect.poll(() => calls('serve').some(({ pid }) => isPidAlive(pid)), PATIENT).toBe(false)
})

test('a model that nobody asks for a while leaves the memory', async () => {
  const { player, calls } = await readyPlayer()
  await mindOn(player, { idleMs: 50 }).tarquen.mindAdd({ said: 'Share the tools' })
  await expect.poll(() => calls('serve').some(({ pid }) => isPidAlive(pid)), PATIENT).toBe(false)
})
