/**
 * The one definition of a member's durable progress, so that the operate script and the main process judge a run alike.
 * Notes, counters, times and the run's own prose stay out of it: a run that only repeats itself changes nothing here.
 */
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { cleanText } from '../../members/roster/cleanFields'
import { shortHash } from './shortHash'

const TASK_REFERENCE = /\b[A-Z][A-Z\d]*-\d+\b/g

export interface EvidenceScope {
  member?: unknown
  selectedTarget?: unknown
  nextStep?: unknown
}

/** The tasks that the run names, else the member's own. What others land must not make a stalled member look busy. */
export function scopeMemberEvidenceTasks(tasks: unknown, scope: EvidenceScope = {}): Fields[] {
  const all = listOf(tasks).filter(isRecord)
  const named = [scope.selectedTarget, scope.nextStep].flatMap(
    (text): string[] => cleanText(text).toUpperCase().match(TASK_REFERENCE) ?? [],
  )
  if (named.length > 0) return all.filter(task => named.includes(idOf(task).toUpperCase()))

  const member = lower(scope.member)
  return all.filter(task => {
    const { assigned_to, requested_owner, mission_owner } = recordOf(task.metadata)
    return (
      member && [task.claimed_by, assigned_to, requested_owner, mission_owner].map(lower).includes(member)
    )
  })
}

export const taskEvidenceDigest = (tasks: unknown, scope?: EvidenceScope): string =>
  shortHash(scopeMemberEvidenceTasks(tasks, scope).map(evidenceRow).sort().join('\n'))

export function usefulWorkFingerprint({ receipt, taskDigest }: { receipt?: unknown; taskDigest?: string }) {
  const { active_goal, selected_target, next_step, status } = recordOf(receipt)
  const run = [recordOf(active_goal).title, selected_target || next_step, status].map(lower)
  return shortHash([cleanText(taskDigest), ...run].join('|'))
}

function evidenceRow(task: Fields): string {
  const { result } = task
  const { stage, latest_agent_proof } = recordOf(task.metadata)
  return [
    idOf(task),
    lower(task.status),
    task.done_at ? '1' : '0',
    shortHash(cleanText(typeof result === 'string' ? result : JSON.stringify(result || ''))),
    cleanText(task.stage_current) || cleanText(stage),
    shortHash(cleanText(latest_agent_proof)),
  ].join(':')
}

const idOf = (task: Fields) => cleanText(task.display_id) || cleanText(task.id)

const lower = (value: unknown) => cleanText(value).toLowerCase()
