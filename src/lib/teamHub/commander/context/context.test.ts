import { expect, test } from 'vitest'
import { batchProject } from '../../../../../test/support/companyShape'
import type { ReviewInboxItem } from '../../../../types'
import { buildCommanderCompanyShapeSnapshot } from './companyShapeSnapshot'
import { buildTeamCommandSnapshot, isOrderAfterAll } from './inlinePrompt'
import { buildCommanderReviewInboxSnapshot } from './reviewInboxSnapshot'
import { type CommanderMessage, compressTeamCommanderMessages } from './transcript'

const said = (texts: string[]): CommanderMessage[] =>
  texts.map((text, index) => ({ id: `m${index}`, role: 'user', text, createdAt: index + 1 }))

test('old talk is folded; work and the last twelve stay', () => {
  const long = Array<string>(12).fill('x'.repeat(30_000))
  expect(compressTeamCommanderMessages('p', said(long))).toHaveLength(12)
  const [work, summary, ...tail] = compressTeamCommanderMessages(
    'p',
    said(['see TRQ-1', 'lovely  day', 'y'.repeat(30_000), ...Array(12).fill('ok')]),
  )
  expect([work?.id, summary?.id, tail.length]).toEqual(['m0', 'commander_compressed_p_2', 12])
  expect(summary?.text).toMatch(/compressed: 2\..*Recent older asks:\n- lovely day\n- y{117}\.\.\.\n/s)
})

test('all waiting approvals are counted, and three are told', () => {
  const items = ['approved', ...Array(5).fill('needs-human')].map(
    (status, id) => ({ id: `i${id}`, status, title: 'Send', risks: ['late'] }) as ReviewInboxItem,
  )
  const snapshot = buildCommanderReviewInboxSnapshot({ items })
  expect(snapshot).toMatch(
    /^Review Inbox: 5 human approval packets are waiting\.\nneeds: i1 \[no task\] Send\n {2}risk: late\n/,
  )
  expect(snapshot.match(/needs: /g)).toHaveLength(3)
})

test('the company shape offers an approval only once it may be asked for', () => {
  const status = {
    latestLaneAskBundle: { humanApprovalHandoff: { approvalNoteCommand: 'say yes' } },
    latestLaneCloseoutAudit: { executionPlan: { approved: false, valid: true, blockers: ['stale'] } },
  }
  const splitLaneDecision = { state: 'ready-for-human-decision', safeToAskHumanApproval: true }
  expect(buildCommanderCompanyShapeSnapshot(status)).toMatch(
    /^Company shape: unknown\.\n {2}lane closeout: plan=blocked \(stale\); result=missing/,
  )
  expect(buildCommanderCompanyShapeSnapshot({ ...status, splitLaneDecision })).toContain('approve=say yes')
})

test('the Commander hears of the batch only in a project that has one', async () => {
  const { status, lanePacket } = batchProject()
  const snapshot = async () => buildTeamCommandSnapshot({ tasks: [], companyShape: await status() })
  expect(await snapshot()).not.toContain('Company shape')
  lanePacket('lane-b-transport')
  expect(await snapshot()).toContain('top blocker: human decision ready for lane-b-transport')
})

test.each([
  [
    true,
    [
      'work.',
      '**WORK**',
      'WORK\n\nDecision: ask',
      'WORK. That is about something else.',
      'A new one.\n\n`WORK`',
    ],
  ],
  [
    false,
    ['', 'I can’t do that.', 'WORK on it has begun.', '**WORK:** 3 files', 'WORK\n\n[stopped by user]'],
  ],
])('whether an engine calls a line an order: %s for %j', (isOrder, answers) => {
  expect(answers.map(isOrderAfterAll)).toEqual(answers.map(() => isOrder))
})
