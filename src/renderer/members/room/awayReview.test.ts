import { expect, test } from 'vitest'
import { aTask } from '../../../../test/support/teamHub'
import { buildAwayReviewMessage } from './awayReview'

const HOUR = 3_600_000
const now = 100 * HOUR
const tasks = [
  aTask({ status: 'done', claimed_by: 'bo', done_at: now }),
  aTask({ status: 'done', claimed_by: 'ada', updated_at: now }),
  aTask({ status: 'review', claimed_by: ' ada', updated_at: now }),
  aTask({ status: 'review', claimed_by: 'cy', updated_at: HOUR }),
  aTask({ status: 'claimed', claimed_by: 'cy', updated_at: now }),
]

test('after six hours away the person reads who finished what, and all that waits', () => {
  expect(buildAwayReviewMessage(tasks, { now, lastSeenAt: now - 6 * HOUR, lastSummaryAt: 0 })).toMatchObject({
    text: 'While you were away, your team finished 3 things: ada and bo.\n\n2 are waiting for your yes.',
    serverOptions: [{ id: 'away-review' }],
  })
})

test.each([
  ['a first visit', 0, 0],
  ['a short absence', now - 6 * HOUR + 1, 0],
  ['a review given today', now - 7 * HOUR, now - 19 * HOUR],
])('none for %s', (_, lastSeenAt, lastSummaryAt) => {
  expect(buildAwayReviewMessage(tasks, { now, lastSeenAt, lastSummaryAt })).toBeUndefined()
})
