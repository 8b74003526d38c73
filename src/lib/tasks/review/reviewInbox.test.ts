import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { CompanyShapeStatus } from '../../../types'
import { parseReviewInboxItem } from './inboxItem'
import { withLiveAuthority } from './liveAuthority'
import { readProjectReviewInboxItems } from './reviewInbox'

function inbox() {
  const root = temporaryFolder()
  const items = join(root, 'nuvro/features/review-inbox/items')
  writeTree(items, {
    'a.md': '> id: a\n> status: Needs Human\n> source_task: TRQ-309',
    'b.md': '> id: b\n> status: accepted_proof',
    'c.md': '> id: c\n> status: in review',
    'd.txt': '> status: approved',
    '../elsewhere.md': '> status: approved',
  })
  symlinkSync('../elsewhere.md', join(items, 'link.md'))
  return root
}

test.each([
  ['ALL', 'a b c'],
  ['Needs_Human', 'a'],
  ['approval-referenceable', 'b'],
])('the filter %s lists %s, and all that lies in the folder is counted', async (filter, ids) => {
  const { items, statusCounts } = await readProjectReviewInboxItems(inbox(), filter)
  expect(items.map(({ id }) => id).join(' ')).toBe(ids)
  expect(statusCounts).toEqual({ 'needs-human': 1, 'accepted-proof': 1, 'in-review': 1 })
})

test('a decision is read from its lines and sections', () => {
  const markdown = [
    '## Decision Type\nApprove or hold, accept proof later; one was approved',
    '# Ship it?\n> status:\n> status: in review',
    '## Risk\n- rain\n * slugs\nplain\n## Risk\n- a second section',
    '## Hold Effect\nNeeds the exact Human\nhold note.',
    '## Recorded Approval\n- approval ref: `review-inbox:a`',
    '## Live Canary Checklist\n- [x] dug\n- [ ] watered',
  ]
  expect(parseReviewInboxItem(markdown.join('\r\n'), 'a.md')).toMatchObject({
    title: 'Ship it?',
    statusInfo: { status: 'in-review', known: false, label: 'in review', isApprovalReferenceable: false },
    decisionTypes: ['accept proof', 'approve', 'hold'],
    risks: ['rain', 'slugs'],
    holdGuard: expect.stringContaining('Hold decisions must be recorded'),
    stopGuard: '',
    recordedApprovalRef: 'review-inbox:a',
    liveCanaryChecklist: ['- [ ] watered'],
  })
})

const packet = (state: string): CompanyShapeStatus => ({
  nextHumanAsk: 'Wait',
  splitLaneDecision: { state, recommendedLaneId: 'A', safeToAskHumanApproval: true },
  splitLaneReadiness: {
    readyCount: 1,
    totalCount: 5,
    lanes: [
      {},
      { laneId: 'A', blockers: ['', 'old'], preflightFreshness: { status: 'fresh', remainingSeconds: 200 } },
    ],
  },
  latestLaneAskBundle: {
    receiptPath: '/p/nuvro/runs/ask.json',
    humanAsk: '```text\nApprove\nA?\n```',
    humanApprovalHandoff: { approvalNoteCommand: 'say yes', approvalRefResolverMaxAgeMinutes: 10 },
  },
  latestLaneCloseoutAudit: {
    executionPlan: { approved: null, valid: true },
    executionResult: { complete: false },
  },
  missionAudit: {
    promptToArtifactChecklist: [
      { id: 'one', satisfied: true },
      { id: 'two', missing: ['proof'] },
    ],
  },
})

const closeout = 'closeout=blocked; plan=pass; result=blocked; feedback=missing; mutation=missing'
const rest =
  'mission=two; missionMissing=proof; approvalCaptured=false; receipt=nuvro/runs/ask.json; freshness=fresh; remaining=200s'
const noRights = 'safeToAct=false; externalActionsAllowed=false'

test.each([
  [
    packet('ready-for-human-decision'),
    `A; 1/5 lanes; state=ready-for-human-decision; askable=true; safeToAct=false; ${closeout}; ${rest}`,
    `decision=ready; lane=A; ${noRights}; runway=fresh/200s; ask=approve A only or hold; decisionWrite=human-only; approvalCapture=notCaptured; approvalRef=latest-human-approval<10m; exactAsk=Approve A?; approvalNote=say yes`,
  ],
  [
    packet('hold-for-refresh'),
    `A; 1/5 lanes; state=hold-for-refresh; askable=false; safeToAct=false; ${closeout}; laneBlocker=old; ${rest}`,
    `decision=hold; lane=A; ${noRights}; runway=notAskable/200s; ask=hold and refresh proof; exactAsk=Wait`,
  ],
  [
    {},
    'none; lanes unknown; state=unknown; askable=false; safeToAct=false; approvalCaptured=false; receipt=no receipt',
    `decision=unknown; ${noRights}; ask=hold and refresh proof; exactAsk=Hold until the next safe command refreshes proof.`,
  ],
  [{ error: 'broken' }, '', ''],
])(
  'only the tracked task is told what is allowed now, case %#',
  async (status, currentAuthority, currentHumanAsk) => {
    const root = inbox()
    const listing = await readProjectReviewInboxItems(root)
    const { items } = await withLiveAuthority(root, listing, { buildCompanyShapeStatus: async () => status })
    expect(items.slice(0, 2)).toMatchObject([
      { currentAuthority, currentHumanAsk },
      { currentAuthority: '', currentHumanAsk: '', currentMission: '' },
    ])
  },
)

test('without a status packet nothing is allowed', async () => {
  const root = temporaryFolder()
  const listing = await readProjectReviewInboxItems(root)
  const buildCompanyShapeStatus = () => Promise.reject(new Error('no receipts'))
  expect(await withLiveAuthority(root, listing, { buildCompanyShapeStatus })).toMatchObject({
    totalCount: 0,
    liveAuthority: { status: 'unavailable', error: 'no receipts', safeToAct: false },
  })
})
