/** A member's own loop reports how it is doing, and so do the hub's runs. This decides which of them a row believes. */
import type { ProjectMemberLoopStatus } from '../../../../types'
import { isActive, isFinished, needsJudgment } from '../runs/runFacts'
import { teamHubRunIsRunnableMission } from '../runs/runFilters'
import { joinParts } from '../shared/text'
import type { TeamHubLoopStage, TeamHubRoom, TeamHubRun, TeamHubSimState } from '../types'

export interface Standing {
  room: TeamHubRoom
  runs: TeamHubRun[]
  state: TeamHubSimState
  /** The loop's own report, if the row believes it. */
  followed: ProjectMemberLoopStatus | null
  /** The person stopped the loop, which then reports "blocked". */
  isStopped: boolean
}

const LOOP_STATES: Record<ProjectMemberLoopStatus['state'], TeamHubSimState> = {
  needs_you: 'Needs you',
  blocked: 'Blocked',
  working: 'Working',
  waiting: 'Waiting',
  done: 'Done',
  ready: 'Ready',
}

const CYCLE_STAGES: TeamHubLoopStage[] = ['review', 'do', 'validate', 'plan', 'retry', 'waiting']

export function standingOf(room: TeamHubRoom, runs: TeamHubRun[]): Standing {
  const loop = room.loopStatus
  const followed = loop && teamSimUsesLoopStatus(loop, runs) ? loop : null
  const state = followed ? teamSimStateFromLoop(followed) : teamSimState(room, runs)
  return { room, runs, state, followed, isStopped: !!loop && memberLoopOperatorStopped(loop) }
}

export const waitsOnPerson = (state: TeamHubSimState): boolean => state === 'Needs you' || state === 'Blocked'

export function teamSimCycleStage({ room, state }: Standing): TeamHubLoopStage | null {
  const stage = CYCLE_STAGES.find(stage => room.loopStages.includes(stage))
  if (stage) return stage
  const loopState = room.loopStatus?.state
  if (loopState === 'needs_you') return 'review'
  if (state === 'Working' || loopState === 'working') return 'do'
  return state === 'Waiting' || loopState === 'waiting' ? 'plan' : null
}

const memberLoopOperatorStopped = ({ leaseStatus, blocker, now }: ProjectMemberLoopStatus) =>
  leaseStatus === 'stopped' ||
  /loop stop requested by operator|operator stop|you stopped/i.test(joinParts([blocker, now], ' '))

/** A loop at rest must not hide runs that are live or failing. */
function teamSimUsesLoopStatus(loop: ProjectMemberLoopStatus, runs: TeamHubRun[]): boolean {
  const state = teamSimStateFromLoop(loop)
  return waitsOnPerson(state) || state === 'Working' || !runs.some(run => isActive(run) || needsJudgment(run))
}

const teamSimStateFromLoop = (loop: ProjectMemberLoopStatus): TeamHubSimState =>
  loop.state === 'blocked' && memberLoopOperatorStopped(loop) ? 'Ready' : (LOOP_STATES[loop.state] ?? 'Ready')

function teamSimState(room: TeamHubRoom, runs: TeamHubRun[]): TeamHubSimState {
  if (needsJudgment(room)) return 'Needs you'
  if (runs.some(isActive)) return 'Working'
  if (runs.some(teamHubRunIsRunnableMission) || ['scheduled', 'ready'].includes(room.loopReadiness.state))
    return 'Waiting'
  if (!runs.length) return 'Ready'
  return runs.every(isFinished) ? 'Done' : 'Waiting'
}
