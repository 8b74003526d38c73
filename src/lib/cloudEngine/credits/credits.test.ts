import { appendFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { refuse } from '../../../../test/fakes/backend/answers'
import { cloudEngineAtWork } from '../../../../test/support/cloudEngineAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createCreditsLedger } from './creditsLedger'

const start = {
  requestId: 'r1',
  threadId: 't1',
  model: 'm',
  workspacePath: '/',
  verifyCommand: 'true',
  connectionContext: null,
}
const end = { requestId: 'r1', status: 'finished', durationMs: 5, toolCalls: 1, outputChars: 2 }

test('a meter that fails is logged and troubles nobody', async () => {
  const { backend, logged, meters, requestsTo } = await cloudEngineAtWork()
  backend.next('POST /api/nuvro2/runs/start', {})
  await meters.completeNuvro2CreditMeter(meters.startNuvro2CreditMeter(start), end)
  expect(logged('nuvro2_credit_start_failed')).toMatchObject([{ error: expect.stringContaining('run id') }])
  expect(requestsTo('/complete')).toEqual([])

  backend.next('POST /api/nuvro2/runs/complete', refuse(500, 'Down'))
  await meters.completeNuvro2CreditMeter(meters.startNuvro2CreditMeter(start), end)
  expect(logged('nuvro2_credit_complete_failed')).toMatchObject([{ error: 'Down' }])
  expect(requestsTo('/complete')).toHaveLength(1)
})

test('a Cursor run is closed with the sign-in, unless it was made up', async () => {
  const { logged, meters, requestsTo } = await cloudEngineAtWork()
  await meters.completeCursorCreditMeter(Promise.resolve({ run_id: 'made-up', fake_cursor_run: true }), end)
  await meters.completeCursorCreditMeter(Promise.resolve({ run_id: 'real' }), end)
  expect(requestsTo('/api/cursor/runs/complete').map(({ body }) => body)).toEqual([
    { run_id: 'real', status: 'finished', duration_ms: 5, tool_calls: 1, output_chars: 2 },
  ])
  expect(logged('cursor_credit_complete_failed')).toEqual([])
})

test('the ledger sums what was spent past a torn line, and takes no spend that cannot be logged', () => {
  const dataFolder = temporaryFolder()
  const ledger = createCreditsLedger({ env: {}, dataFolder })
  expect(ledger.getBalanceSummary()).toEqual({})
  ledger.appendSpend({ app: ' notes ', action: 'sum', credits: '2' })
  appendFileSync(ledger.ledgerFile, '{"app":"notes","cre')
  ledger.appendSpend({ app: 'notes', action: 'sum', credits: 3 })
  expect(() => ledger.appendSpend({ app: 'notes', action: 'sum', credits: -1 })).toThrow('positive credits')

  const blocked = join(dataFolder, 'a-folder')
  mkdirSync(blocked)
  const unlogged = createCreditsLedger({ env: { TARQUEN_TELEMETRY_PATH: blocked }, dataFolder })
  expect(() => unlogged.appendSpend({ app: 'notes', action: 'sum', credits: 1 })).toThrow()
  expect(ledger.getBalanceSummary()).toEqual({ notes: 5 })
})
