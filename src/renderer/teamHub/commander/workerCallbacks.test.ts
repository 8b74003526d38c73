import { expect, onTestFinished, test, vi } from 'vitest'
import { teamWindow } from '../../../../test/page/teamWindow'
import { evaluateCommanderSupervisorBoundary } from '../../../lib/teamHub/commander/supervisor/boundary'
import { createWorkerCallbacks } from './workerCallbacks'

function startWorker(recordReport = () => {}) {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const posted: string[] = []
  const onResult = vi.fn()
  const handover = { intent: 'weed the beds', work: 'Weed the beds', engine: 'Local Codex' }
  const run = { origin: 'team', projectId: 'p', taskRef: 'GAR-1', handover, onResult }
  const worker = createWorkerCallbacks(run, {
    panel: teamWindow().panel,
    judge: body => evaluateCommanderSupervisorBoundary({ body }),
    post: text => posted.push(text),
    recordReport,
    followUp: vi.fn(),
  })
  worker.onCommanderWorkerStart({ backend: 'codex' })
  return { answer: worker.onCommanderWorkerResult, posted, onResult }
}

test.each([
  [29_000, 2],
  [30_000, 3],
])('a worker that answers after %i ms has %i cards', async (ms, cards) => {
  const { answer, posted } = startWorker()
  vi.advanceTimersByTime(ms)
  await answer('Done.')
  vi.runAllTimers()
  expect(posted).toHaveLength(cards)
})

test('a person reads the question before they are asked for the answer', async () => {
  const { answer, posted } = startWorker()
  await answer('Two ways:\n1. Send links\n2. Reset all\n\nWhich one?\n\nDecision: ask')
  expect(posted[1]).toMatch(
    /^Two ways:\n1\. Send links\n2\. Reset all\n\nWhich one\?\n\nThe work needs your input/,
  )
})

test('the caller gets the beginning of the answer when the report fails', async () => {
  const { answer, onResult } = startWorker(() => Promise.reject(new Error('Disk full')))
  await answer('x'.repeat(600))
  expect(onResult.mock.calls).toEqual([['x'.repeat(520)]])
})
