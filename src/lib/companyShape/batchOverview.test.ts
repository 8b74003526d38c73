import { expect, test } from 'vitest'
import { batchProject } from '../../../test/support/companyShape'
import { batchOverview, hasBatch } from './batchOverview'

test('the overview follows a batch from its first receipt to its merge', async () => {
  const { status, receipt, lanePacket } = batchProject()
  expect(hasBatch(await status())).toBe(false)
  receipt('preflight')
  expect(hasBatch(await status())).toBe(true)

  lanePacket('lane-a-scheduler', 400)
  lanePacket('lane-b-transport')
  const waiting = batchOverview(await status())
  expect(waiting).toMatchObject({
    progress: '1 of 5 lanes ready',
    headline: 'Approve controlled merge/deploy/live canary for lane-b-transport only, or hold?',
  })
  expect(waiting.lanes.slice(0, 3).map(({ state }) => state)).toEqual(['Held', 'Ready', 'No proof yet'])

  // The lane's packet is still fresh, and must not read as a question.
  receipt('preflight', { batchState: 'all-prs-merged' })
  expect(batchOverview(await status())).toMatchObject({
    progress: 'Merged',
    headline: expect.stringMatching(/^Backend PRs #67-#71 are already merged/),
    lanes: [],
    next: { command: 'npm run feedback-batch:post-merge-proof-inventory' },
  })
})
