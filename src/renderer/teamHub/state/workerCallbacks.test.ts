import { expect, onTestFinished, test, vi } from 'vitest'
import { teamWindow } from '../../../../test/page/teamWindow'
import { createWorkerCallbacks } from './workerCallbacks'

function startWorker(recordReport = () => {}) {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const posted: string[] = []
  const onResult = vi.fn()
  const run = {
    origin: 'team',
    projectId: 'p',
    taskId: '1',
    taskRef: 'GAR-1',
    taskTitle: 'Dig',
    targetBackend: 'codex',
    onResult,
  } as const
  const worker = createWorkerCallbacks(run, {
    panel: teamWindow().panel,
    supervisor: {
      evaluateCommanderSupervisorBoundary: () => ({ decision: 'next' as const, reason: 'proof' }),
      commanderSupervisorUpdateHeading: () => '',
      commanderSupervisorSpokenUpdate: () => '',
      buildCommanderChildStateCard: ({ action }) => action,
      buildCommanderSupervisorCallbackCard: () => 'report',
    },
    post: text => posted.push(text),
    recordReport,
    followUp: vi.fn(),
  })
  worker.onCommanderWorkerStart({ backend: 'codex' })
  return { answer: worker.onCommanderWorkerResult, posted, onResult }
}

test.each([
  [29_000, ['running child worker', 'report']],
  [30_000, ['running child worker', 'watching child worker', 'report']],
])('a worker that answers after %i ms', async (ms, cards) => {
  const { answer, posted } = startWorker()
  vi.advanceTimersByTime(ms)
  await answer('Done.')
  vi.runAllTimers()
  expect(posted).toEqual(cards)
})

test('the caller gets the beginning of the answer when the report fails', async () => {
  const { answer, onResult } = startWorker(() => Promise.reject(new Error('Disk full')))
  await answer('x'.repeat(600))
  expect(onResult.mock.calls).toEqual([['x'.repeat(520)]])
})
