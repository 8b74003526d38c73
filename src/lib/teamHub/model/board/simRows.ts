/** The hub's compact board: one row for each room, those that need the person first. */

import { DAY_MS } from '../../../base/durations'
import { firstBy } from '../../../base/lists'
import { memberTraits } from '../actors'
import { hasFailed, hasPassed, needsJudgment, proofStrength } from '../runs/runFacts'
import { teamHubCycleChipLabel } from '../shared/labels'
import { simStateRank } from '../shared/ranks'
import { numericTimestamp } from '../shared/time'
import type {
  TeamHubMemberReviewGate,
  TeamHubRoom,
  TeamHubRun,
  TeamHubSimAction,
  TeamHubSimRow,
  TeamHubSimState,
} from '../types'
import { teamSimNeedsReview, teamSimReviewGate } from './reviewGate'
import { teamSimContract, teamSimGoal, teamSimNow, teamSimProof, teamSimWake } from './simLines'
import { type Standing, standingOf, teamSimCycleStage } from './simState'

interface BoardInput {
  rooms: readonly TeamHubRoom[]
  runs: readonly TeamHubRun[]
  /** Without it, the current time. */
  now?: number
}

const CLOCK_SKEW_MS = 60_000
const LONGEST_RUN_MS = 7 * DAY_MS

export function buildTeamHubSimRows({ rooms, runs, now = Date.now() }: BoardInput): TeamHubSimRow[] {
  return standings(rooms, runs)
    .map(standing => simRow(standing, now))
    .sort(
      (one, other) =>
        simStateRank(one.state) - simStateRank(other.state) || one.member.localeCompare(other.member),
    )
}

/** What one member proposes, without the rest of the board. */
export function findTeamHubMemberReviewGate(
  { rooms, runs }: BoardInput,
  actorId: string,
): TeamHubMemberReviewGate | null {
  const [standing] = standings(
    rooms.filter(room => room.actorId === actorId),
    runs,
  )
  return standing ? teamSimReviewGate(standing) : null
}

function standings(rooms: readonly TeamHubRoom[], runs: readonly TeamHubRun[]): Standing[] {
  const runsById = new Map(runs.map(run => [run.id, run]))
  return rooms.map(room =>
    standingOf(
      room,
      room.runIds.flatMap(id => runsById.get(id) ?? []),
    ),
  )
}

function simRow(standing: Standing, now: number): TeamHubSimRow {
  const { room, runs, state } = standing
  const proofRun = latestProofRun(runs)
  const cycleStage = teamSimCycleStage(standing)
  const reviewGate = teamSimReviewGate(standing)
  return {
    actorId: room.actorId,
    actorKind: room.kind,
    projectId: room.projectId,
    member: room.label,
    detail: room.detail,
    ...memberTraits(room),
    lastSeenAt: room.loopStatus?.lastWakeAt ?? null,
    workingSince: teamSimWorkingSince(standing, now),
    loopReadiness: room.loopReadiness.state,
    goal: teamSimGoal(room),
    now: teamSimNow(standing),
    proof: teamSimProof(room, proofRun),
    contract: teamSimContract(room),
    state,
    wake: teamSimWake(standing),
    action: teamSimAction(state, proofRun),
    runIds: room.runIds,
    cycleStage,
    cycleLabel: teamHubCycleChipLabel(cycleStage),
    needsReview: teamSimNeedsReview(standing, reviewGate),
    reviewGate,
    merge: room.loopStatus?.merge ?? null,
  }
}

const latestProofRun = (runs: TeamHubRun[]) =>
  firstBy(
    runs.filter(run => hasPassed(run) || hasFailed(run)),
    run => -(numericTimestamp(run.lastMovedAt) ?? 0),
    run => -proofStrength(run),
  )

function teamSimAction(state: TeamHubSimState, proofRun?: TeamHubRun): TeamHubSimAction {
  if (state === 'Needs you' && proofRun && needsJudgment(proofRun)) return 'Review proof'
  return state === 'Blocked' ? 'Unblock' : 'Jump in'
}

function teamSimWorkingSince(
  { room: { alwaysOn, loopStatus: loop }, runs, state }: Standing,
  now: number,
): number | null {
  const starts = runs
    .filter(run => run.state === 'running')
    .flatMap(run => validWorkingStartMs(run.startedAt, now) ?? [])
  const isAtWork = state === 'Working' || loop?.running || loop?.leaseStatus === 'running'
  return (
    firstBy(starts, start => start) ??
    validWorkingStartMs(alwaysOn?.running && alwaysOn.workingSince, now) ??
    validWorkingStartMs(isAtWork && loop?.lastWakeAt, now)
  )
}

/** Some programs write seconds. An impossible start gives no timer rather than a wrong one. */
function validWorkingStartMs(value: unknown, now: number): number | null {
  const time = numericTimestamp(value)
  if (time === null || time < 1e9) return null
  const start = time < 1e12 ? time * 1000 : time
  return start <= now + CLOCK_SKEW_MS && start >= now - LONGEST_RUN_MS ? start : null
}
