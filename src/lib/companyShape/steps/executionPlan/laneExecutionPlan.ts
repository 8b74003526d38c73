/** Verifies a person's approval of one lane, and records what its production must prove. */
import { type Fields, listOf, numberOf, recordOf } from '../../../base/json/fields'
import { APPROVAL_OPTIONS, lanePacketCommand, quoteWhereNeeded } from '../../commands'
import {
  buildPostProductionCloseoutAuditCommand,
  buildPostProductionExecutionResultCommand,
  postProductionFields,
} from '../../handoffs/postProduction'
import { changedBlocker, changedSince, commitsSeenAt, type LaneCommit } from '../../handoffs/standingApproval'
import { DEFAULT_LANE, LANES, type Lane } from '../../lanes'
import { buildCompanyShapeStatus } from '../../packet/buildStatus'
import { present } from '../../packet/wording'
import { summarize, text, values } from '../../receipts/summaryFields'
import { APPROVES_NOTHING, AWAITS_A_HUMAN, CHANGES_NOTHING } from '../frame/guardrails'
import { readFixture } from '../frame/receiptFiles'
import { EXIT, type Step, type StepRun } from '../frame/step'
import { laneRecord, unknownLane } from '../laneFacts'
import { validateApprovalReference } from './approvalReference'
import { approvalMatchesLaneScope } from './approvalScope'
import { validateLanePacketReceipt } from './lanePacketCheck'
import { buildReceiptSkeleton } from './receiptSkeleton'

export const NEEDS_SECOND_APPROVAL = 'feedback mutation requires a second Review Inbox approval'

const APPROVED = 'ready-for-approved-execution-plan'
const RERUN = 'Rerun this lane execution plan without --no-write, then'

export const laneExecutionPlanStep: Step = {
  kind: 'lane-execution-plan',
  usage: [
    '--lane lane-a-scheduler --approval-text "..." --approval-source human --approval-ref task:TRQ-309:v123|latest-human-approval',
    'Builds a read-only lane execution-plan receipt from current company-shape status.',
    'It never merges PRs, dispatches deploy workflows, runs live canaries, or mutates feedback.',
  ],
  valueOptions: [
    '--lane',
    ...APPROVAL_OPTIONS,
    '--fixture-status',
    '--fixture-task',
    '--fixture-review-inbox',
    '--out',
  ],
  listsLanes: true,
  async work(run) {
    const laneId = run.given.text('--lane') ?? DEFAULT_LANE
    const lane = LANES.get(laneId)
    const mode = run.given.text('--fixture-status') ? 'fixture' : 'live-read-only'
    const plan = lane && (await planLane(run, laneId, lane))
    return {
      exitStatus: plan?.exitStatus ?? EXIT.failed,
      laneId,
      receipt: head => ({
        ...head,
        mode,
        ...AWAITS_A_HUMAN,
        ...(plan?.fields(head.receiptPath) ?? { ...unknownLane(laneId), safeToAct: false }),
      }),
    }
  },
}

async function planLane(run: StepRun, laneId: string, lane: Lane) {
  const current = await loadStatus(run)
  const summary = listOf(recordOf(current.splitLaneReadiness).lanes)
    .map(recordOf)
    .find(each => each.laneId === laneId)
  const check = summary && (await validateLanePacketReceipt(run.root, laneId, summary))
  const isLaneReady = Boolean(
    summary?.safeToAskHumanApproval &&
      summary.status === 'ready-for-human-decision' &&
      check?.lanePacket.fileVerified,
  )
  const given = approvalGiven(run, current, summary)
  const approval = await checkApproval(run, laneId, lane, given, check?.commits ?? [])
  const { approvalCaptured } = approval.fields
  const askable = approvalCaptured ? APPROVED : 'needs-human-approval'
  const status = isLaneReady ? askable : 'hold-for-refresh'

  return {
    exitStatus: isLaneReady ? EXIT.ready : EXIT.held,
    fields: (receiptPath: string | null) => ({
      laneId,
      lane: laneRecord(laneId, lane),
      status,
      safeToAskHumanApproval: isLaneReady,
      ...approval.fields,
      safeToAct: false,
      currentStatus: summarize(values('generatedAt', 'verdict', 'topBlocker', 'splitLaneDecision'), current),
      lanePacket: check?.lanePacket ?? null,
      blockers: [
        ...(check
          ? [...listOf(summary.blockers), ...check.blockers]
          : ['lane is missing from current company-shape status']),
        ...approval.blockers,
      ],
      requiredJustInTimeCommand: lanePacketCommand(laneId),
      receiptSkeleton: buildReceiptSkeleton(laneId, lane, check?.lanePacket.receiptPath ?? null),
      recordReviewInboxApprovalCommand: status === APPROVED ? recordApprovalCommand(receiptPath) : null,
      ...postProductionFields(
        { status, approvalCaptured, ...(!receiptPath && COMMANDS_OF_A_DRY_RUN) },
        receiptPath,
      ),
      guardrails: [
        'read-only execution plan only',
        ...CHANGES_NOTHING,
        APPROVES_NOTHING,
        NEEDS_SECOND_APPROVAL,
      ],
    }),
  }
}

async function loadStatus({ root, given, now }: StepRun): Promise<Fields> {
  const fixture = given.path('--fixture-status')
  return fixture ? recordOf(await readFixture(fixture)) : buildCompanyShapeStatus(root, now())
}

/**
 * The approval's text, source and reference. One that was captured before is reused while the lane's target master is
 * the same, so that a refresh doesn't ask the person again.
 */
function approvalGiven({ given }: StepRun, current: Fields, lane: Fields = {}): (string | null)[] {
  const options = APPROVAL_OPTIONS.map(option => given.text(option) ?? null)
  const plan = recordOf(current.latestLaneExecutionPlan)
  const masters = [plan.lanePacket, lane].map(packet => text(recordOf(packet).targetBackendMasterSha))
  const stands = plan.approvalCaptured && plan.laneId === lane.laneId && masters[0] === masters[1]
  return options.some(Boolean) || !stands
    ? options
    : [plan.approvalText, plan.approvalSource, plan.approvalRef].map(text)
}

async function checkApproval(
  run: StepRun,
  laneId: string,
  lane: Lane,
  [text = null, source = null, givenRef = null]: (string | null)[],
  commits: LaneCommit[],
) {
  const reference = await validateApprovalReference(run, givenRef, text ?? '', laneId)
  const approvedAt = numberOf(reference.approvedAt)
  const seen = approvedAt === null ? null : await commitsSeenAt(run.root, laneId, approvedAt)
  const changed = changedSince(seen, commits)
  const scope = approvalMatchesLaneScope(laneId, lane, { text, source, ref: reference.ref })
  return {
    fields: {
      approvalCaptured: scope.captured && reference.valid && changed.length === 0,
      approvedCommits: commits,
      approvalText: text,
      approvalSource: source,
      approvalRef: reference.ref,
      approvalRefInput: givenRef,
      approvalScope: scope,
      approvalReference: reference,
    },
    blockers: present(
      !scope.captured && `missing human approval capture for this lane: ${scope.missing.join(', ')}`,
      givenRef && reference.blocker,
      changed.length > 0 && changedBlocker(changed),
    ),
  }
}

function recordApprovalCommand(receiptPath: string | null) {
  const command = (plan: string) =>
    `npm run review-inbox:record-approval -- --receipt ${plan} --write --confirm-local-review-inbox-approval`
  return receiptPath
    ? command(quoteWhereNeeded(receiptPath))
    : `${RERUN} run ${command('<lane-execution-plan-receipt.json>')}`
}

/** A dry run leaves no receipt for these commands to name. */
const COMMANDS_OF_A_DRY_RUN = {
  postProductionExecutionResultCommand: `${RERUN} after approved production actions create proof receipts and run ${buildPostProductionExecutionResultCommand('<approved-execution-plan-receipt>')}`,
  postProductionCloseoutAuditCommand: `${RERUN} after merge/deploy/canary receipts exist run ${buildPostProductionCloseoutAuditCommand('<approved-execution-plan-receipt>')}`,
}
