import { expect, test } from 'vitest'
import type { AmbientJob } from '../../../../types'
import { type JobApprovalEvent, jobApprovalReducer, noJobApproval } from './jobApproval'
import { jobLine } from './jobLine'
import { noOutcomeSave, type OutcomeSaveEvent, outcomeSaveReducer } from './outcomeSave'

const job: AmbientJob = { id: 'j', title: 'Order soil', status: 'queued', approvalRequired: false }

test.each<[Partial<AmbientJob>, string]>([
  [{}, 'Order soil → team · queued · spend unknown'],
  [
    { owner: 'Ann', engine: 'codex', model: 'x', estimateCredits: 5, actualCredits: 0 },
    'Order soil → Ann (codex x) · queued · est. 5 credits · 0 credits used',
  ],
  [{ status: 'needs_user', approvalRequired: true }, 'Order soil → team · needs your yes · spend unknown'],
  [
    { status: 'claimed', taskStatus: 'done', proof: 'Receipt' },
    'Order soil → team · running · spend unknown',
  ],
  [{ status: 'review', proof: ' ' }, 'Order soil → team · waiting for proof · spend unknown'],
  [{ status: 'done' }, 'Order soil → team · waiting for proof · spend unknown'],
])('a job %j reads "%s"', (more, line) => {
  expect(jobLine({ ...job, ...more })).toBe(line)
})

test('a save that ends late leaves the later one alone', () => {
  const after = (...events: OutcomeSaveEvent[]) => events.reduce(outcomeSaveReducer, noOutcomeSave)
  const both: OutcomeSaveEvent[] = [
    { type: 'start', id: 'a', attempt: 1 },
    { type: 'start', id: 'b', attempt: 2 },
    { type: 'finish', attempt: 1 },
  ]
  expect(after(...both)).toEqual({ status: 'idle', pending: [2] })
  expect(after(...both, { type: 'error', message: 'No' }, { type: 'finish', attempt: 2 })).toEqual({
    status: 'failed',
    message: 'No',
    pending: [],
  })
  expect(after({ type: 'finish', attempt: 9 })).toBe(noOutcomeSave)
})

test('a refused job keeps its reason until it is tried again', () => {
  const refused: JobApprovalEvent[] = [
    { type: 'start', id: 'a', attempt: 1 },
    { type: 'error', id: 'a', message: 'No' },
    { type: 'finish', attempt: 1 },
  ]
  const ready = refused.reduce(jobApprovalReducer, noJobApproval)
  expect(ready).toEqual({ status: 'ready', pending: [], errors: { a: 'No' } })
  expect(jobApprovalReducer(ready, { type: 'start', id: 'a', attempt: 2 })).toMatchObject({
    status: 'approving',
    id: 'a',
    errors: { a: '' },
  })
})
