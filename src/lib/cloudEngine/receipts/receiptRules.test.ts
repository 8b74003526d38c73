import { expect, test } from 'vitest'
import { classifyReceiptFailure, receiptExpectation } from './receiptRules'

const failing = (...failures: string[]) => ({ score_details: { failures } })

test.each([
  [{ final: 'I can’t actually run that\nfrom here.' }, 'action_not_completed'],
  [{ final: 'Max turns reached. Please run it.' }, 'action_not_completed'],
  [{ error: 'Tool budget reached' }, 'budget_exhausted'],
  [failing('missing_tool_retry_used'), 'tool_retry_missing'],
  [{ success: false, source: 'backend_tools' }, 'tool_runtime_missing'],
  [{ status: 'error' }, 'empty_backend_error'],
  [failing('tool_events>4'), 'efficiency_failed'],
  [{ final: "I don't have access to the shell." }, 'tool_access_regression'],
  [{ final: 'You can see it running.', score_details: 3 }, undefined],
])('%j is classed as %s', (receipt, status) => {
  expect(classifyReceiptFailure(receipt)?.status).toBe(status)
})

test.each([
  [{ status: 'OK ', score: 80 }, 'Watch', '0 tools · score 80'],
  [{ score: 100, tool_events: [{}] }, 'Validated', '1 tool · score 100'],
  [{ score: 100, ...failing('a', 'b', 'c') }, 'Needs recovery', 'a, b'],
  [{ status: 'app_quit' }, 'Response received', ''],
  [{ status: 'app_quit', success: false, error: 'Why' }, 'Needs recovery', 'Why'],
  [{ status: 'ok', aborted: {} }, 'Needs recovery', 'aborted'],
])('%j shows %s', (receipt, label, detail) => {
  expect(receiptExpectation(receipt)).toMatchObject({ label, detail })
})
