import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { taskTelemetryFeature } from './taskTelemetry'

function listening() {
  const { bridge, tarquen } = fakeBridge()
  const [logTelemetry, isTrustedSender] = [vi.fn(), vi.fn(() => true)]
  taskTelemetryFeature({ bridge, isTrustedSender, logTelemetry, nuvroCliSource: () => 'bundled' })
  return { tarquen, isTrustedSender, logged: logTelemetry.mock.calls }
}

test('a step in the views is logged under its action', async () => {
  const { tarquen, logged } = listening()
  expect(await tarquen.logTaskUxEvent({ action: ' ' })).toEqual({ ok: false, error: 'action required' })
  expect(await tarquen.logTaskUxEvent({ action: ' opened ', lane: 'plan', 'no name': 1 })).toEqual({
    ok: true,
  })
  expect(logged).toEqual([['task_ux_event', { surface: 'tasks', lane: 'plan', action: 'opened' }]])
})

test.each([
  ['{"ok":false,"reason":"already_claimed","error":"timeout"}', 'already_claimed'],
  ['not_found', 'not_found'],
  ['spawn nuvro timed out after 45000ms', 'timeout'],
  ['ENOENT: /Users/robin/bin/nuvro', 'spawn_error'],
  ['{"reason":"a secret title"}', 'unparsed_output'],
])('a start that failed with %s is logged as %s', async (text, reason) => {
  const { tarquen, logged } = listening()
  await tarquen.recordLinkedTaskStartFailure({ stage: 'claim', reason: text })
  expect(logged).toEqual([['linked_task_start_failed', { stage: 'claim', reason, cliSource: 'bundled' }]])
})

test('an unknown stage or sender logs no failed start', async () => {
  const { tarquen, logged, isTrustedSender } = listening()
  const report = (stage: string) =>
    tarquen.recordLinkedTaskStartFailure({ stage: stage as 'claim', reason: '' })
  expect(await report('finish')).toEqual({ ok: false })
  isTrustedSender.mockReturnValue(false)
  expect(await report('claim')).toEqual({ ok: false })
  expect(logged).toEqual([])
})
