import { expect, test } from 'vitest'
import {
  activeMemberEngineHold,
  engineLabel,
  limitFromReceipt,
  modelSelectionHold,
  unavailableMemberEngine,
} from './engineHolds'

const at = '2026-11-14T10:00:00.000Z'
const hoursLater = (hours: number) => Date.parse(at) + hours * 3_600_000

test('only a failed run can have met a limit', () => {
  const record = { finished_at: at, agent: { engine: 'Codex', output: 'You hit your daily limit.' } }
  expect(limitFromReceipt({ ...record, ok: false })).toEqual({ engine: 'codex', model: null, at })
  expect(limitFromReceipt({ ...record, ok: true })).toBeNull()
})

test.each([
  ['codex', 'a', 6, true],
  ['codex', null, 1, true],
  ['codex', 'b', 1, false],
  ['claude', 'a', 1, false],
  ['codex', 'a', 6.1, false],
  ['codex', 'a', -0.1, false],
])('a limit of Codex with model a holds %s with %s after %d hours: %s', (agent, model, hours, holds) => {
  expect(
    activeMemberEngineHold({ agent, model }, { engine: 'codex', model: 'a', at }, hoursLater(hours)),
  ).toBe(holds)
})

test('a rejected model is held until another is chosen or the switch is turned on again', () => {
  const output = JSON.stringify({ type: 'error', message: '{"error":{"code":"model_not_found"}}' })
  const record = {
    status: 'failed',
    reason: 'exited 1',
    finished_at: at,
    agent: { engine: 'codex', model: 'a', output },
  }
  expect(modelSelectionHold(record, 'a', '2026-11-14T09:00:00Z')).toEqual({ model: 'a', at })
  expect(modelSelectionHold(record, 'a', '2026-11-14T11:00:00Z')).toBeNull()
  expect(modelSelectionHold(record, 'b')).toBeNull()
  record.agent.output += '\n{"type":"turn.completed"}'
  expect(modelSelectionHold(record, 'a')).toBeNull()
})

test('an engine that was stopped isn’t unavailable', () => {
  expect(unavailableMemberEngine({ error: 'spawn codex ENOENT' })).toBe(true)
  expect(unavailableMemberEngine({ stderr: 'Not logged in', signal: 'SIGTERM' })).toBe(false)
})

test('engines are named for people', () => {
  expect([engineLabel('claude', 'claude-sonnet-5-5'), engineLabel('muse')]).toEqual([
    'Claude Sonnet',
    'The engine',
  ])
})
