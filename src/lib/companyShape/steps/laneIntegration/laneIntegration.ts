/** Proves locally that one lane merges into the backend's master and passes its quick checks. Nothing is pushed. */
import { lanePacketCommand, WAIT_STABLE_COMMAND } from '../../commands'
import { DEFAULT_LANE, LANES, type Lane } from '../../lanes'
import { present } from '../../packet/wording'
import { text } from '../../receipts/summaryFields'
import { AWAITS_A_HUMAN, CHANGES_NOTHING_REMOTE, FEEDBACK_COMES_LATER } from '../frame/guardrails'
import { readRecord } from '../frame/receiptFiles'
import { areReportsOff, backendRootOf } from '../frame/settings'
import { EXIT, type Step, type StepOutcome, type StepRun } from '../frame/step'
import { laneRecord, summarizeLanePrs, unknownLane } from '../laneFacts'
import { buildBlockers, fixtureContext, loadLiveContext } from './gate'
import { localCommands } from './localCommands'
import { laneReportPath, writeReport } from './report'
import {
  CLEAN,
  checkEntry,
  commandEntry,
  FAILED,
  fixtureCommands,
  integrationExitStatus,
  newTrial,
} from './trial'
import { cleanupGeneratedWorktree, newWorktreePath } from './worktree'

/** Only the lane's packet decides that a person may be asked. */
const NOT_ASKABLE = { safeToAskHumanApproval: false, safeToAct: false }

export const laneIntegrationStep: Step = {
  kind: 'lane-integration',
  usage: [
    '[--lane lane-a-scheduler] [--out path] [--no-report]',
    'Creates local-only integration proof for one feedback split lane.',
    'It may create an isolated local backend worktree and merge PR refs there.',
    'Generated proof worktrees are removed by default after the receipt is built; pass --keep-worktree to inspect one.',
    'It never pushes, merges remote PRs, deploys, runs live canaries, or mutates feedback.',
  ],
  valueOptions: [
    '--lane',
    '--backend-root',
    '--worktree-root',
    '--target-sha',
    '--preflight-receipt',
    '--fixture',
    '--out',
    '--report-out',
  ],

  async work(run) {
    const laneId = run.given.text('--lane') ?? DEFAULT_LANE
    const lane = LANES.get(laneId)
    if (lane) return integrate(run, laneId, lane)
    const worktreeCleanup = await cleanupGeneratedWorktree(run, null)
    return {
      exitStatus: EXIT.failed,
      laneId,
      receipt: head => ({
        ...head,
        mode: modeOf(run),
        ...AWAITS_A_HUMAN,
        ...unknownLane(laneId),
        ...NOT_ASKABLE,
        worktreeCleanup,
      }),
    }
  },
}

async function integrate(run: StepRun, laneId: string, lane: Lane): Promise<StepOutcome> {
  const { root, given, generatedAt } = run
  const fixture = given.text('--fixture') ? ((await readRecord(given.path('--fixture'))) ?? {}) : null
  const context = fixture ? fixtureContext(run, fixture) : await loadLiveContext(run)
  const { gate, preflight, preflightReceipt } = context
  const givenTarget = given.text('--target-sha')
  const preflightSha = text(preflight.backendMasterSha)
  const target = givenTarget ?? preflightSha
  const lanePrs = summarizeLanePrs(lane, preflight)

  async function tryLane() {
    const blockers = buildBlockers(root, context, lanePrs, givenTarget)
    if (blockers.length > 0 || !target) return newTrial({ blockers })
    if (fixture) return fixtureCommands(fixture, target)
    return localCommands(run.command, {
      root,
      backendRoot: backendRootOf(run),
      worktreePath: newWorktreePath(run, laneId),
      prs: lane.prs,
      target,
      isTargetGiven: givenTarget !== null,
    })
  }

  // An interrupted run still removes its worktree, and leaves no receipt that blames the lane.
  const stop = run.catchStop()
  stop.addEventListener('abort', run.endCommand)
  const trial = await tryLane()
  stop.removeEventListener('abort', run.endCommand)
  const cleanup = await cleanupGeneratedWorktree(run, trial.worktreePath)
  stop.throwIfAborted()

  const { status, fetchedBackendMasterSha } = trial
  const isLeftBehind = cleanup.attempted && !cleanup.removed
  const isCurrent =
    status === CLEAN && target === preflightSha && (fetchedBackendMasterSha ?? target) === target
  const reportPath =
    run.isWriting && !areReportsOff(run) ? (given.path('--report-out') ?? laneReportPath(root, laneId)) : null

  return {
    exitStatus: isLeftBehind ? EXIT.failed : integrationExitStatus(status),
    laneId,
    receipt: ({ receiptPath, ...head }) => ({
      ...head,
      mode: modeOf(run),
      receiptPath,
      reportPath,
      ...AWAITS_A_HUMAN,
      laneId,
      lane: laneRecord(laneId, lane),
      status,
      ...NOT_ASKABLE,
      targetBackendMasterSha: target,
      latestPreflightBackendMasterSha: preflightSha,
      fetchedBackendMasterSha,
      currentWithLatestPreflight: isCurrent,
      preflightReceipt,
      preflightGeneratedAt: text(preflight.generatedAt),
      preflightFreshness: gate.preflightFreshness,
      backendMasterChurn: gate.backendMasterChurn,
      lanePrs,
      blockers: present(
        ...trial.blockers,
        isLeftBehind && status !== FAILED && 'failed to remove generated proof worktree',
      ),
      conflictFiles: trial.conflictFiles,
      worktreePath: trial.worktreePath,
      changedFiles: trial.changedFiles,
      checks: trial.checks.map(checkEntry),
      commands: trial.commands.map(commandEntry),
      nextSafeCommand: status === CLEAN ? buildPacketNext(laneId) : REFRESH_GATE_NEXT,
      guardrails: ['local integration proof only', ...CHANGES_NOTHING_REMOTE, FEEDBACK_COMES_LATER],
      worktreeCleanup: cleanup,
    }),
    async afterWriting() {
      if (reportPath)
        await writeReport(reportPath, {
          generatedAt,
          laneId,
          lane,
          target,
          preflightReceipt,
          isCurrent,
          trial,
          cleanup,
        })
    },
  }
}

const modeOf = ({ given }: StepRun) => (given.text('--fixture') ? 'fixture' : 'live-local-only')

const buildPacketNext = (laneId: string) => ({
  label: 'Build lane approval packet',
  command: lanePacketCommand(laneId),
  reason: 'Local lane proof is clean; lane packet still decides whether the current preflight is askable.',
})

const REFRESH_GATE_NEXT = {
  label: 'Refresh lane gate',
  command: WAIT_STABLE_COMMAND,
  reason: 'Lane integration is not current and clean yet; refresh read-only gate truth before retrying.',
}
