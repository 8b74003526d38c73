/** The words of a row of the board. */
import type { ProjectMemberLoopStatus } from '../../../../types'
import { firstBy } from '../../../base/lists'
import { meaningfulMemberLine } from '../rooms/rating'
import { cleanMissionLine, clipPacketLine, joinParts, withoutLeadIn } from '../shared/text'
import { formatLastMovedAt, numericTimestamp } from '../shared/time'
import type { TeamHubRoom, TeamHubRun } from '../types'
import { type Standing, waitsOnPerson } from './simState'

const CELL_LENGTH = 90
const LEASE_WORDS: Partial<Record<ProjectMemberLoopStatus['leaseStatus'], string>> = {
  stale: 'lease stale',
  stopped: 'stopped',
  skipped: 'skipped',
}

export const teamSimGoal = ({ loopStatus, pulse }: TeamHubRoom): string =>
  cleanMissionLine(loopStatus?.goal || pulse.longTermGoalLine)

export function teamSimNow({ room, runs, state, followed, isStopped }: Standing): string {
  if (followed) {
    if (isStopped) return 'Asleep — tap Wake when you want another run.'
    return cleanMissionLine(
      state === 'Blocked' ? followed.blocker || followed.now : followed.now || 'Ready for next wake',
    )
  }
  const experiment = (state === 'Waiting' || state === 'Done') && experimentIdForRuns(runs)
  if (experiment) return `waiting on ${experiment}`
  return state === 'Needs you'
    ? clipPacketLine(room.pulse.needsLine, CELL_LENGTH)
    : cleanMissionLine(room.pulse.nowLine)
}

export function teamSimProof({ loopStatus, pulse }: TeamHubRoom, proofRun?: TeamHubRun): string {
  const proof =
    (loopStatus && teamSimSelfImprovementProof(loopStatus)) ||
    loopStatus?.proof ||
    proofRun?.validation.detail
  return proof ? clipPacketLine(proof, CELL_LENGTH) : cleanMissionLine(pulse.proofLine)
}

export function teamSimContract(room: TeamHubRoom): string {
  const loop = room.loopStatus
  const wake = joinParts(
    [loop?.wakeDecision, loop?.wakeReason].map(words => cleanMissionLine(words?.replaceAll('_', ' '))),
    ' / ',
  )
  const parts = [
    'mission -> goal -> verify -> log -> compact',
    wake ? `wake ${wake}` : proofStanding(room),
    (loop?.nextRunImprovement || loop?.reflection) && 'learning saved',
    (loop?.wakeReceiptPath || loop?.receiptPath) && 'receipt saved',
  ]
  return clipPacketLine(joinParts(parts), 130)
}

export function teamSimWake({ room, runs, state, followed }: Standing): string {
  if (waitsOnPerson(state)) return 'paused'
  if (followed) return wakeOfLoop(followed)
  if (state === 'Working') return 'now'
  const times = runs.map(run => numericTimestamp(run.lastMovedAt)).filter(time => time !== null)
  if (times.length) return `last wake ${formatLastMovedAt(firstBy(times, time => -time))}`
  const { state: readiness, nextCheckLine } = room.loopReadiness
  return readiness === 'ready' || readiness === 'manual'
    ? 'ready to wake'
    : withoutLeadIn(nextCheckLine, 'Next check:')
}

function wakeOfLoop({ running, leaseStatus, nextWakeAt, lastWakeAt }: ProjectMemberLoopStatus): string {
  if (running || leaseStatus === 'running') return 'now'
  if (nextWakeAt) return `next wake ${formatLastMovedAt(nextWakeAt)}`
  if (lastWakeAt) return `last wake ${formatLastMovedAt(lastWakeAt)}`
  return LEASE_WORDS[leaseStatus] ?? 'ready to wake'
}

function experimentIdForRuns(runs: TeamHubRun[]): string | undefined {
  const texts = runs.flatMap(({ title, detail, goalLine, humanLine, validation, filmRoom }) => [
    title,
    detail,
    goalLine,
    humanLine,
    validation.detail,
    filmRoom.artifactExcerpt,
    filmRoom.nextMove,
  ])
  return /\bexp-[a-z\d]+\b/i.exec(joinParts(texts, ' '))?.[0]
}

function teamSimSelfImprovementProof(loop: ProjectMemberLoopStatus): string {
  const [proof, improvement, reflection] = [
    loop.selfImprovementProof,
    loop.nextRunImprovement,
    loop.reflection,
  ].map(cleanMissionLine)
  return (
    proof ||
    (improvement && `Next run improves: ${improvement}`) ||
    (reflection ? `Learned: ${reflection}` : '')
  )
}

function proofStanding({ loopStatus, pulse }: TeamHubRoom): string {
  if (loopStatus?.proof) return 'proof ready'
  return meaningfulMemberLine(pulse.proofLine, ['no proof']) ? 'proof tracked' : 'proof pending'
}
