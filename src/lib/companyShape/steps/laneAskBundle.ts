/**
 * Prepares the question about one lane in a single run: refreshes the proof, chooses the lane, writes its plan. After
 * the person's note, a second run with the approval's options captures the approval.
 */

import { MINUTE_MS } from '../../base/durations'
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { APPROVAL_OPTIONS } from '../commands'
import {
  buildLaneHumanApprovalHandoff,
  buildLaneHumanHoldHandoff,
  buildLaneHumanStopHandoff,
} from '../handoffs/laneHandoffs'
import { isApprovedPlan, suppressedUntilApproved } from '../handoffs/postProduction'
import { LANES } from '../lanes'
import { present } from '../packet/wording'
import { list, text } from '../receipts/summaryFields'
import { NEEDS_SECOND_APPROVAL } from './executionPlan/laneExecutionPlan'
import { checkChildReceipt, fixtureChild, receiptFileFields, takeAsPrinted } from './frame/childAnswer'
import { APPROVES_NOTHING, AWAITS_A_HUMAN, CHANGES_NOTHING } from './frame/guardrails'
import { flagsWhere } from './frame/programs'
import { readRecord } from './frame/receiptFiles'
import { areReportsOff } from './frame/settings'
import { EXIT, type Step, type StepRun } from './frame/step'

interface Child {
  kind: string
  /** The stage's name in blockers. */
  name: string
  fixtureOption: string
  /** The statuses after which the bundle continues. */
  goesOnAfter: unknown[]
}

/** The results up to the stage that the run has reached. */
interface Gathered {
  laneId: string | null
  refresh: Fields
  plan: Fields
  steps: Fields[]
  blockers: unknown[]
}

const APPROVED = 'ready-for-approved-execution-plan'
const CHILD_TIMEOUT_MS = 20 * MINUTE_MS

const REFRESH: Child = {
  kind: 'refresh-lanes',
  name: 'lane refresh',
  fixtureOption: '--fixture-refresh',
  goesOnAfter: ['ready-for-human-decision'],
}

const PLAN: Child = {
  kind: 'lane-execution-plan',
  name: 'lane execution plan',
  fixtureOption: '--fixture-execution-plan',
  goesOnAfter: ['needs-human-approval', APPROVED],
}

const FIXTURE_OPTIONS = [REFRESH.fixtureOption, PLAN.fixtureOption]

export const laneAskBundleStep: Step = {
  kind: 'lane-ask-bundle',
  usage: [
    '[--lane <id>|auto] [--attempts <n>] [--interval-ms <ms>] [--approval-text <text> --approval-source <source> --approval-ref <ref>] [--out <path>] [--fixture-refresh <path>] [--fixture-execution-plan <path>] [--no-write] [--no-report] [--pretty]',
    'Refreshes split-lane proof, writes the execution plan of one lane, and prints how to approve, hold or stop it.',
    'It never merges PRs, dispatches deploy workflows, runs live canaries, or mutates feedback.',
  ],
  valueOptions: ['--lane', '--attempts', '--interval-ms', ...APPROVAL_OPTIONS, ...FIXTURE_OPTIONS, '--out'],
  async work(run) {
    const gathered = await gather(run)
    return {
      exitStatus: gathered.blockers.length > 0 ? EXIT.held : EXIT.ready,
      receipt: head => ({ ...head, ...bundleOf(gathered, run) }),
    }
  },
}

/** Stops at the first stage with a blocker. */
async function gather(run: StepRun): Promise<Gathered> {
  const { given } = run
  const requested = given.text('--lane') ?? 'auto'
  const isAuto = requested === 'auto'
  const blockers: unknown[] = present(
    !isAuto && !LANES.has(requested) && `unknown lane ${requested}`,
    !run.isWriting &&
      !given.last(...FIXTURE_OPTIONS) &&
      'live --no-write mode does not run child receipt writers; use fixtures for a no-write simulation or omit --no-write to create receipts',
  )
  const nothing = { laneId: null, refresh: {}, plan: {}, steps: [], blockers }
  if (blockers.length > 0) return nothing

  run.progress('refreshing split-lane proof')
  const refresh = await runChild(run, REFRESH, [
    ...['--attempts', `${given.runningCount('--attempts', 3)}`],
    ...['--interval-ms', `${given.pauseMs('--interval-ms', 10_000)}`],
    ...(isAuto ? [] : ['--lane', requested]),
    ...flagsWhere({ '--no-report': areReportsOff(run) }),
  ])
  const refreshed = { ...nothing, refresh: refresh.packet, steps: [refresh.step] }
  if (refresh.blockers.length > 0) return { ...refreshed, blockers: refresh.blockers }

  const askable = lanePacketsOf(refresh.packet).find(each => each.safeToAskHumanApproval)
  const laneId = isAuto ? text(askable?.laneId) : requested
  if (!laneId || !LANES.has(laneId))
    return { ...refreshed, blockers: ['no askable split lane found after refresh'] }

  run.progress(`writing execution plan for ${laneId}`)
  const approval = APPROVAL_OPTIONS.flatMap(option =>
    given.text(option) ? present(option, given.text(option)) : [],
  )
  const plan = await runChild(run, PLAN, ['--lane', laneId, ...approval])
  return {
    ...refreshed,
    laneId,
    plan: plan.packet,
    steps: [refresh.step, plan.step],
    blockers: plan.blockers,
  }
}

async function runChild(run: StepRun, { kind, name, fixtureOption, goesOnAfter }: Child, args: string[]) {
  const fixture = run.given.path(fixtureOption)
  const child = fixture
    ? await fixtureResult(kind, fixture)
    : await run.child(kind, args, CHILD_TIMEOUT_MS, { showsErrors: true })
  // Any fixture makes the whole run a simulation.
  const answer = run.given.last(...FIXTURE_OPTIONS)
    ? takeAsPrinted(child)
    : await checkChildReceipt(run.root, name, kind, child)
  const { command, status, receiptFileBlockers } = answer
  const packet = answer.packet ?? {}
  const state = text(packet.status)
  return {
    packet,
    step: {
      label: kind,
      command,
      status,
      ok: answer.packet !== null && (fixture !== null || status === EXIT.ready),
      ...receiptFileFields(answer),
      state,
    },
    blockers: [
      ...receiptFileBlockers,
      ...(goesOnAfter.includes(state)
        ? []
        : [`${name} is ${state ?? 'not readable'}`, ...list(packet.blockers)]),
    ],
  }
}

async function fixtureResult(kind: string, file: string) {
  const packet = await readRecord(file)
  const isReady = [...REFRESH.goesOnAfter, ...PLAN.goesOnAfter].includes(packet?.status)
  return fixtureChild(`feedback-batch-${kind}`, isReady ? EXIT.ready : EXIT.held, packet)
}

function bundleOf({ laneId, refresh, plan, steps, blockers }: Gathered, { given }: StepRun) {
  const isAskable = blockers.length === 0
  const askable = plan.status === APPROVED ? APPROVED : 'ready-for-human-approval'
  const status = isAskable ? askable : 'hold-for-refresh'
  const approve = buildLaneHumanApprovalHandoff(laneId)
  return {
    mode: given.text(REFRESH.fixtureOption) ? 'fixture' : 'live-read-only',
    ...AWAITS_A_HUMAN,
    status,
    laneId,
    safeToAskHumanApproval: isAskable,
    approvalCaptured: Boolean(plan.approvalCaptured),
    approvalSource: text(plan.approvalSource) ?? given.text('--approval-source'),
    approvalRef: text(plan.approvalRef) ?? given.text('--approval-ref'),
    safeToAct: false,
    approvalText: approve?.approvalText ?? null,
    humanAsk: approve?.approvalText.replace(/\.$/, ', or hold?') ?? null,
    steps,
    refreshReceipt: text(refresh.receiptPath),
    lanePacketReceipt: text(lanePacketsOf(refresh).find(each => each.laneId === laneId)?.receiptPath),
    laneExecutionPlanReceipt: text(plan.receiptPath),
    recordReviewInboxApprovalCommand: text(plan.recordReviewInboxApprovalCommand),
    ...postProductionOf(plan, status),
    humanApprovalHandoff: approve,
    humanHoldHandoff: buildLaneHumanHoldHandoff(laneId),
    humanStopHandoff: buildLaneHumanStopHandoff(laneId),
    nextCommandAfterApproval: approve?.nextCommandAfterTaskNote ?? null,
    blockers,
    guardrails: ['read-only ask bundle only', ...CHANGES_NOTHING, APPROVES_NOTHING, NEEDS_SECOND_APPROVAL],
  }
}

/** Only copies the plan: the bundle creates no commands itself. */
function postProductionOf(plan: Fields, status: string) {
  const isReady = isApprovedPlan({ ...plan, status })
  const suppressed = suppressedUntilApproved(status)
  const copied = (name: string) => ({
    [`${name}Command`]: isReady ? text(plan[`${name}Command`]) : suppressed,
    [`${name}ExpectedStatus`]: text(plan[`${name}ExpectedStatus`]),
    [`${name}Inputs`]: list(plan[`${name}Inputs`]),
  })
  return {
    postProductionCommandsReady: isReady,
    postProductionCommandBlockers: isReady ? [] : [suppressed],
    ...copied('postProductionExecutionResult'),
    ...copied('postProductionCloseoutAudit'),
  }
}

const lanePacketsOf = (refresh: Fields) => listOf(refresh.lanePackets).map(recordOf)
