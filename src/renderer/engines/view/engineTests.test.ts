import { expect, test } from 'vitest'
import type { AcpConnectionStatus, AcpTestNowRefreshResult } from '../../../types'
import { createEngineTests } from './engineTests'
import { connectedEngineName, lastRefreshText, latencyText, statusText } from './engineTexts'

const status = (connectedEngines: object) => ({ connectedEngines }) as AcpConnectionStatus
const known = status({ grok: { status: 'Connected' }, devin: { status: 'needs_login' } })

async function testsWith(answer: () => Promise<AcpTestNowRefreshResult>) {
  let time = 1000
  const now = () => (time += 25)
  const tests = createEngineTests({ bridge: { refreshAcpTestNow: answer }, onStatus: () => {}, now })
  await tests.refreshEngineTests('/garden', known)
  return tests.state.getState()
}

test('engines that answer, and engines that could not be tried', async () => {
  const refresh = { ok: true, durationMs: 7.6, checkedAt: '2026-01-02T00:00:00Z' }
  expect(await testsWith(async () => ({ ok: true, refresh }))).toEqual({
    isBusy: false,
    results: { grok: { ok: true, latencyMs: 8 }, devin: { ok: false, latencyMs: 8 } },
    checkedAt: Date.UTC(2026, 0, 2),
    error: '',
  })
  expect(
    await testsWith(async () => ({ ok: false, refresh: { ok: false, error: 'no agent' } })),
  ).toMatchObject({
    results: { grok: { ok: false } },
    error: 'no agent',
  })
  expect(await testsWith(() => Promise.reject(new Error()))).toMatchObject({
    results: { grok: { ok: false, latencyMs: 25 } },
    error: 'engine tests did not complete.',
  })
})

test('the words of the engines view', () => {
  expect([999.4, 1340, 12_600, -1].map(latencyText)).toEqual(['999 ms', '1.3 s', '13 s', '0 ms'])
  expect([statusText('ready_for-turn '), statusText()]).toEqual(['ready for turn', 'unknown'])
  expect([connectedEngineName('cursor-acp'), connectedEngineName('my_agent')]).toEqual([
    'Cursor ACP',
    'My Agent',
  ])
  const ages = [undefined, 59_000, 61_000, 7_300_000].map(age => lastRefreshText(age && 1e12 - age, 1e12))
  expect(ages).toEqual(['not refreshed yet', 'just now', '1m ago', '2h ago'])
})
