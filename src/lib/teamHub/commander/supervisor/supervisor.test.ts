import { expect, test } from 'vitest'
import { normalizeTeamCommanderSupervisorPayload } from '../../loop/commanderSupervisor'
import { evaluateCommanderSupervisorBoundary } from './boundary'
import { buildCommanderChildStateCard, supervisorProofLine } from './cards'
import { buildCommanderCompletionSummary } from './completion'
import { buildCommanderSupervisorQueueRun } from './queueRun'
import { afterReport } from './record'

test.each([
  [{ status: 'failed', body: 'Exact proof: green' }, 'stop', ''],
  [{ body: '12 passed, 10 failed' }, 'stop', ''],
  [{ body: 'Exact proof: 12 passed, 0 failed, no errors' }, 'next', ''],
  [{ body: 'Verified. Nothing failed; error: none' }, 'next', ''],
  [{ body: 'passed, but no review proof' }, 'wait', ''],
  [{ body: 'No surprises.\nProof: green' }, 'next', ''],
  [{ status: 'needs_user', body: 'see the receipt' }, 'ask', 'verify the existing'],
  [{ body: 'Permission to post on Slack?' }, 'ask', 'approval packet'],
  [{ body: 'Which price do you want?' }, 'ask', ''],
  [{ body: 'Done. The logo is in assets/logo.svg. Anything else?' }, 'wait', 'watch for proof'],
  [{ body: 'I finished the page.\n\nWant me to also translate it?' }, 'wait', 'watch for proof'],
  [{ body: 'The letter is ready. Do you want me to send it to all customers?' }, 'ask', ''],
  [{ status: 'running' }, 'wait', 'watch for proof'],
  [{ proof: 'green' }, 'next', ''],
])('%j is judged %s', (run, decision, sidecar) => {
  expect(evaluateCommanderSupervisorBoundary(run)).toMatchObject({
    decision,
    sidecar: sidecar && expect.stringContaining(sidecar),
  })
})

test('a finished answer is read by its labels', () => {
  const answer = `Decision: next\nShipped it.\nProof: other\n- **Exact proof:** tests green\nRisk - ${'long '.repeat(60)}`
  const { outcome, proof, risk } = buildCommanderCompletionSummary(answer, 'NEXT')
  expect([outcome, proof, risk.slice(-8)]).toEqual(['Shipped it.', 'tests green', ' long...'])
  expect(buildCommanderCompletionSummary('Summary: shipped', 'next')).toMatchObject({
    lines: '**Proof-ready summary:** shipped',
    speech: 'Outcome: shipped',
  })
  expect(buildCommanderCompletionSummary(answer, 'ask').required).toBe(false)
})

test('cards keep the machinery out of sight, and name the proof that is missing', () => {
  expect(buildCommanderChildStateCard({ intro: 'The worker runs.', state: 'proof pending' })).toMatch(
    /^I am on it.*\nThe work is waiting for its next update\./,
  )
  expect(supervisorProofLine('TRQ-7 has no review proof. See nuvro/runs/a.json.', { decision: 'wait' })).toBe(
    'Missing proof: TRQ-7 has no task-specific receipt yet. Receipts found: nuvro/runs/a.json.',
  )
})

test.each([
  ['Exact proof: see task_p_1', 'passed', 'Proof returned; decision next'],
  ['There is no receipt.', 'needs', 'Proof missing; decision wait'],
  ['Looking.', 'running', 'Watching proof; decision wait'],
])('after "%s" the queue shows the child as %s', (body, state, detail) => {
  const child = { taskRef: 'TRQ-1', work: 'Sow', backend: '' }
  const record = afterReport(null, child, body, evaluateCommanderSupervisorBoundary({ body }), 1)
  const run = buildCommanderSupervisorQueueRun('p', normalizeTeamCommanderSupervisorPayload(record, 'p'))
  expect(run).toMatchObject({ id: 'commander-supervisor:p:TRQ-1', title: 'Sow', state, detail })
  expect(JSON.stringify(record)).not.toContain('task_')
})
