import type { CareerXpProfile, TaskProjectionTask } from '../../../../types'
import { numberOf, trimmedTextOf } from '../../../base/json/fields'
import { firstBy } from '../../../base/lists'
import { taskDisplayRef } from '../../../tasks/taskDisplay'
import type { TeamHubProject } from '../types'
import { normalizeGmTime } from './acceptance'

type AcceptedProof = NonNullable<CareerXpProfile['latestAcceptedProof']>

/** The project's newest accepted work, or empty. A career spans projects, so `proof` may be another's. */
export function latestGmMovementLine(
  accepted: TaskProjectionTask[],
  proof?: AcceptedProof | null,
  project?: TeamHubProject,
): string {
  const name = proof?.sourceTaskId || proof?.label
  if (proof && name && careerXpProofBelongsToProject(proof, accepted, project)) {
    return `Recent movement: ${name} ${proof.xp == null ? 'accepted rep' : `reward ${proof.xp}`}`
  }
  const newest = firstBy(accepted, task => -normalizeGmTime(task.done_at || task.updated_at))
  if (!newest) return ''
  const reward = newest.review?.reward
  const allRewards = accepted.reduce((sum, task) => sum + (numberOf(task.review?.reward) ?? 0), 0)
  return `Recent movement: ${taskDisplayRef(newest)} ${reward == null ? `accepted rep ${allRewards || 1}` : `reward ${reward}`}`
}

function careerXpProofBelongsToProject(
  proof: AcceptedProof,
  accepted: TaskProjectionTask[],
  project?: TeamHubProject,
): boolean {
  const isSource = (id: unknown) => areSame(proof.sourceTaskId, id)
  return (
    areSame(withoutEndSlashes(proof.workspaceRoot), withoutEndSlashes(project?.path)) ||
    areSame(proof.workspaceName, project?.name) ||
    accepted.some(task => [task.id, task.display_id, task.legacy_ref, taskDisplayRef(task)].some(isSource))
  )
}

/** False for two empty texts. */
function areSame(one: unknown, other: unknown): boolean {
  const text = trimmedTextOf(one).toLowerCase()
  return text !== '' && text === trimmedTextOf(other).toLowerCase()
}

const withoutEndSlashes = (path: unknown) => trimmedTextOf(path).replace(/\/+$/, '')
