/** Updates the proof of all requested lanes with one command. It only runs other steps. */
import { STATUS_COMMAND, stepCommand } from '../../commands'
import { FEEDBACK_LANE_SEQUENCE } from '../../lanes'
import { present } from '../../packet/wording'
import type { StepArguments } from '../frame/arguments'
import {
  APPROVES_NOTHING,
  AWAITS_A_HUMAN,
  CHANGES_NOTHING_REMOTE,
  FEEDBACK_COMES_LATER,
} from '../frame/guardrails'
import { readRecord } from '../frame/receiptFiles'
import { EXIT, type Step } from '../frame/step'
import { runChain } from './chain'
import { createChildren } from './children'

const ASK_NEXT = {
  label: 'Refresh company-shape status immediately before asking',
  command: STATUS_COMMAND,
  reason: 'All requested lanes have current local integration proof and askable lane packets.',
}
const TRY_AGAIN = {
  label: 'Refresh lane proof after the blocker changes',
  command: stepCommand('refresh-lanes', '--attempts 3'),
  reason: 'The batch is still read-only blocked by drift, stale proof, or a lane packet state.',
}

export const refreshLanesStep: Step = {
  kind: 'refresh-lanes',
  usage: [
    '[--attempts 3] [--interval-ms 30000] [--lane id | --lanes id,id] [--out path] [--fixture path] [--no-write] [--dry-run] [--no-report]',
    'Waits for a stable backend master, integrates each lane locally, refreshes the gate and writes the lane packets.',
    'It never pushes, merges remote PRs, deploys, runs live canaries, or mutates feedback.',
  ],
  valueOptions: ['--attempts', '--interval-ms', '--lane', '--lanes', '--out', '--fixture'],
  noWriteFlags: ['--no-write', '--dry-run'],

  async work(run) {
    const lanes = requestedLanes(run.given)
    const fixture = await readRecord(run.given.path('--fixture'))
    const { target, postTarget, preflightReceipt, ...found } = await runChain(
      run.root,
      lanes,
      createChildren(run, fixture),
      run.now,
    )
    const isReady = found.blockers.length === 0
    return {
      exitStatus: isReady ? EXIT.ready : EXIT.held,
      receipt: head => ({
        ...head,
        mode: fixture ? 'fixture' : run.given.has('--dry-run') ? 'dry-run' : 'write-receipt',
        ...AWAITS_A_HUMAN,
        status: isReady ? 'ready-for-human-decision' : 'hold-for-refresh',
        lanesRequested: lanes,
        readyLaneCount: found.lanePackets.filter(packet => packet.safeToAskHumanApproval).length,
        totalLaneCount: lanes.length,
        targetBackendMasterSha: target,
        postGateTargetBackendMasterSha: postTarget,
        latestPreflightReceipt: preflightReceipt,
        safeToAskHumanApproval: isReady,
        safeToAct: false,
        ...found,
        nextSafeCommand: isReady ? ASK_NEXT : TRY_AGAIN,
        guardrails: [
          'local orchestration only',
          ...CHANGES_NOTHING_REMOTE,
          APPROVES_NOTHING,
          FEEDBACK_COMES_LATER,
        ],
      }),
    }
  },
}

/** All lanes by default: a run of none would count as ready. */
function requestedLanes(given: StepArguments): string[] {
  const { option, value = '' } = given.last('--lane', '--lanes') ?? {}
  const ids = option === '--lane' ? [value] : present(...value.split(',').map(id => id.trim()))
  return ids.length > 0 ? ids : FEEDBACK_LANE_SEQUENCE
}
