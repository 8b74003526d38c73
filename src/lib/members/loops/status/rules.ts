/** What a member's loop card says, from the facts. In each list the first rule that holds decides. */
import type { ProjectMemberLoopStatus } from '../../../../types'
import { type Fields, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { statusOf } from './goals'

type State = ProjectMemberLoopStatus['state']

/** A file that is missing is an empty record. */
export interface LoopFacts {
  latest: Fields
  wake: Fields
  openExperiment: Fields | null
  isActive: boolean
  isStopped: boolean
  /** The file that keeps the member from starting. */
  damage?: string
}

export function inferMemberLoopState(facts: LoopFacts): State {
  const { latest, wake, openExperiment, isActive, isStopped, damage } = facts
  const status = statusOf(latest)
  const experiment = wake.current_experiment || openExperiment
  const experimentStatus = statusOf(experiment)
  if (isActive) return 'working'
  if (damage) return 'needs_you'
  if (status === 'blocked_on_human' || latest.blocked_on_human === true) return 'needs_you'
  if (wake.needs_user || experimentStatus === 'blocked') return 'needs_you'
  if (status === 'idle') return 'ready'
  if (status === 'failed') return 'blocked'
  if (isStopped || status === 'stopped') return 'ready'
  if (status === 'completed' && !experiment) return 'ready'
  if (wake.decision === 'wait' || ['proposed', 'running'].includes(experimentStatus)) return 'waiting'
  return status === 'completed' ? 'done' : 'ready'
}

export function buildMemberLoopNow(state: State, facts: LoopFacts): string {
  const { latest, wake, openExperiment, isStopped, damage } = facts
  const { title, block } = recordOf(openExperiment)
  if (state === 'working') return 'Working on the current wake loop.'
  if (state === 'needs_you' && damage) return damage
  if (state === 'needs_you')
    return textOf(wake.ask) || textOf(recordOf(block).ask) || 'Needs human input before continuing.'
  if (state === 'blocked') return memberLoopBlocker(facts) ?? 'Blocked before the next safe wake.'
  if (state === 'ready' && isStopped) return 'Asleep — tap Wake when you want another run.'
  if (textOf(title) && (state === 'waiting' || state === 'done')) return `Waiting on ${title}`
  if (textOf(wake.decision)) return `${wake.decision}: ${textOf(wake.reason) || 'latest wake'}`
  return textOf(latest.status) ? `Last loop ${latest.status}` : 'Ready for next wake.'
}

export function memberLoopBlocker({ latest, wake, damage }: LoopFacts): string | null {
  if (damage) return damage
  if (textOf(wake.ask)) return textOf(wake.ask)
  if (latest.status === 'failed') return 'Latest loop failed.'
  return wake.reason === 'workspace_dirty' ? 'Workspace is dirty; force only after review.' : null
}

/** A review is offered only while its experiment still waits for one. */
export function memberWakeNextCommand({ wake, openExperiment }: LoopFacts): string | null {
  const command = trimmedTextOf(wake.next_command)
  const reviewed = /\bmember\s+review\s+\S+\s+(exp[\w-]*)/i.exec(command)?.[1]
  const isDue = reviewed === openExperiment?.id && ['proposed', 'blocked'].includes(statusOf(openExperiment))
  return ((!reviewed || isDue) && command) || null
}
