import { expect, test } from 'vitest'
import { memberDashboardTasks, memberDashboardUpdate } from './dashboard'
import { memberFeedbackInboxHoldText } from './feedbackItem'
import { candidateReceiptsFromSource, memberLatestReceiptForDeskThread } from './tickReceipts'

test.each([
  ['Shipped the new flow. Then cleaned up.', 't2', 'Shipped the new flow. The saved checks passed.'],
  [
    'Changed src/app.css',
    't1',
    'The last work has no clear result summary yet. No passing check is recorded for this result.',
  ],
])('the latest finished work, told as "%s"', (result, task_id, told) => {
  const task = memberDashboardTasks([
    { id: 't2', metadata: { built_by: 'ada' }, status: 'review', review: { result }, updated_at: 2 },
    { id: 't1', claimed_by: 'ada', status: 'done', result: 'Old', updated_at: 1 },
    { id: 't3', claimed_by: 'ada', status: 'claimed', result: 'Open', updated_at: 3 },
  ]).get('ada')
  expect(memberDashboardUpdate(task, { task_id, result: { passed: true } })?.text).toBe(
    `${told} Ready for your review.`,
  )
})

test('attachments stand in for feedback without words', () => {
  expect(
    memberFeedbackInboxHoldText('', [{ name: 'a.png' }, { filename: 'a.png' }, { path: '/x/b.pdf' }]),
  ).toBe('a.png, b.pdf')
  expect(memberFeedbackInboxHoldText(' ', [{}])).toBe('see attached')
})

test('an operate receipt reads as work of its own run, however often it is shaped', () => {
  const receipt = {
    schema: 'nuvro.member_operate.v1',
    ok: true,
    status: 'operated',
    run_id: 'r1',
    receipt_path: 'x.json',
    summary: 'Dug',
  }
  expect(memberLatestReceiptForDeskThread(memberLatestReceiptForDeskThread(receipt))).toMatchObject({
    receipt_path: 'x.json#r1',
    agent: { ok: true, started_at: 'r1', command: 'r1' },
    reflection: { summary: 'Dug' },
  })
})

test('the receipts of a loop are dated by their names', () => {
  const candidates = candidateReceiptsFromSource({
    tick_receipts: ['scout-2026-11-14T10-20-30-123Z.json', '', 'x.json'],
  })
  expect(candidates.map(({ ts }) => ts)).toEqual([Date.parse('2026-11-14T10:20:30.123Z'), 0])
})
