import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProcessTable } from '../../../base/process/processTable'
import type { AcpAgent } from '../acpAgent'
import { createHelperPool } from './helperPool'

const MINUTE = 60_000
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function poolWith(env = {}, listProcesses = async (): Promise<ProcessTable | null> => new Map()) {
  const open = new Set<string>()
  const logTelemetry = vi.fn()
  const pool = createHelperPool({ env, logTelemetry, isChatOpen: id => open.has(id), listProcesses })
  async function afterATurn(threadId: string) {
    const agent = { pid: 7, ended: new Promise(() => {}), isWaiting: () => false, kill() {} } as AcpAgent
    const folder = { cwd: '/', isTrusted: true, programsLeftOut: '' }
    const helper = { agent, key: threadId, engineId: 'x', threadId, ...folder }
    pool.add(helper)
    await pool.captureBaseline(helper)
    pool.noteTurn(helper)
    pool.rest(helper)
    return helper
  }
  async function leftAfter(minutes: number) {
    await vi.advanceTimersByTimeAsync(minutes * MINUTE)
    return pool.all().map(({ threadId }) => threadId)
  }
  return { pool, open, afterATurn, leftAfter, logTelemetry }
}

test('a helper waits an hour while its chat is open, five minutes after the latest turn, else two', async () => {
  const { pool, open, afterATurn, leftAfter } = poolWith()
  open.add('open').add('left')
  for (const chat of ['open', 'left', 'latest']) await afterATurn(chat)
  open.delete('left')
  pool.rearmThread('left')
  expect(await leftAfter(2)).toEqual(['open', 'latest'])
  expect(await leftAfter(3)).toEqual(['open'])
  expect(await leftAfter(55)).toEqual([])
})

test('it stays when it has background work, when the system will not tell, and when the stop is off', async () => {
  const [busy, blind, off] = [
    poolWith(),
    poolWith({}, async () => null),
    poolWith({ TARQUEN_ACP_IDLE_TTL_MS: '0' }),
  ]
  busy.pool.observeUpdate(await busy.afterATurn('a'), {
    type: 'tool_call',
    input: { run_in_background: true },
  })
  await blind.afterATurn('a')
  await off.afterATurn('a')
  for (const { leftAfter } of [busy, blind, off]) expect(await leftAfter(100)).toEqual(['a'])
  expect(blind.logTelemetry.mock.calls).toEqual([
    ['acp_idle_stop_kept', { backend: 'x', reason: 'check_unavailable' }],
  ])
})

test('a turn that begins while the processes are being listed is left alone', async () => {
  let meanwhile = () => {}
  const { pool, afterATurn, leftAfter } = poolWith({}, async () => {
    meanwhile()
    return new Map()
  })
  const helper = await afterATurn('a')
  meanwhile = () => pool.noteTurn(helper)
  expect(await leftAfter(100)).toEqual(['a'])
})
