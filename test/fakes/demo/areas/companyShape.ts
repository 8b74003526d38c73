import {
  DOCUMENTS,
  REVIEW_INBOX_FEEDBACK_BATCH_ITEM_ID,
  SOURCE_TASK,
} from '../../../../src/lib/companyShape/batch'
import type { DemoArea } from '../area'

const DECISION = `# Ship the fixes to the watering server?

> id: ${REVIEW_INBOX_FEEDBACK_BATCH_ITEM_ID}
> status: needs-human
> source_task: ${SOURCE_TASK}

## Decision Type
Approve, hold or stop.

## Decision Needed
Whether to merge and deploy the next of five pull requests, one lane at a time.

## Why Human Is Needed
It changes what runs in production.
`

/** A batch of pull requests that waits. For three minutes after each start, two of its lanes are ready. */
export const demo: DemoArea = {
  lay: ({ write }) => write(`garden/${DOCUMENTS.inboxItem}`, DECISION),

  renew({ now, write }) {
    for (const laneId of ['lane-b-transport', 'lane-d-media']) {
      const receiptPath = `nuvro/runs/feedback-batch-lane-packet-${laneId}-demo.json`
      write(`garden/${receiptPath}`, {
        receiptPath,
        generatedAt: new Date(now).toISOString(),
        approvalAsk: `Approve controlled merge/deploy/live canary for ${laneId} only, or hold?`,
        readiness: { state: 'ready-for-human-decision', lanePrsReady: true },
        freshness: { laneIntegration: { currentWithLatestPreflight: true } },
      })
    }
  },
}
