/** The order of the run queue: what needs the person, what works, what is ready, and then the rest. */
import { isLeftOverRun, type TeamHubRun, teamHubRunIsRunnableMission } from '../../../lib/teamHub/model'
import type { Tone } from './ToneDot'

export interface RunStanding {
  rank: number
  label: string
  tone: Tone
}

function runStanding(run: TeamHubRun): RunStanding {
  const { state, validation, sourceLabel } = run
  const hasProof = state === 'passed' || validation.state === 'passed'
  if (state === 'needs' || validation.state === 'failed')
    return { rank: 0, label: 'Needs you', tone: 'warning' }
  if (sourceLabel === 'Commander supervisor' && hasProof)
    return { rank: 0.5, label: 'Proof ready', tone: 'success' }
  if (state === 'running') return { rank: 1, label: 'Working', tone: 'working' }
  if (state === 'queued') return { rank: 2, label: 'Queued', tone: 'warning' }
  if (teamHubRunIsRunnableMission(run))
    return { rank: 2.5, label: 'Ready', tone: hasProof ? 'success' : 'muted' }
  return hasProof
    ? { rank: 3, label: 'Proof ready', tone: 'success' }
    : { rank: 4, label: 'Waiting', tone: 'muted' }
}

export function runTimeValue(time: unknown): number {
  if (typeof time === 'number') return Number.isFinite(time) ? time : 0
  return (typeof time === 'string' && Date.parse(time)) || 0
}

const movedAt = ({ lastMovedAt, startedAt }: TeamHubRun) =>
  runTimeValue(lastMovedAt) || runTimeValue(startedAt)

export const queuedRuns = (runs: readonly TeamHubRun[]): ({ run: TeamHubRun } & RunStanding)[] =>
  runs
    .filter(run => !isLeftOverRun(run))
    .map(run => ({ run, ...runStanding(run) }))
    .sort((one, other) => one.rank - other.rank || movedAt(other.run) - movedAt(one.run))
