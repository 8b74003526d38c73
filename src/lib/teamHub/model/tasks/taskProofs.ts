/** The reviewed or finished tasks that a member had a hand in, scored as proof of its work. */
import type { TaskProjection, TaskProjectionTask } from '../../../../types'
import { hasText, listOf, numberOf, textOf } from '../../../base/json/fields'
import { addTo, sortedBy, unique } from '../../../base/lists'
import { taskDisplayRef, taskDisplayTitle } from '../../../tasks/taskDisplay'
import { lastIdPart } from '../actors'
import { normalizedMemberScore, PROOF_SCORES } from '../runs/runFacts'
import { oncePerWord } from '../shared/oncePerWord'
import { cleanMemberOwner, clipPacketLine, joinParts, normalizeTaskStatus } from '../shared/text'
import { numericTimestamp } from '../shared/time'
import type { TeamHubActor, TimeValue } from '../types'
import {
  latestTaskActivityAt,
  recordsIn,
  reviewEvents,
  statusOf,
  taskIsReviewed,
  taskMemberOwner,
} from './taskFacts'

export interface TeamHubMemberTaskProof {
  taskId: string
  taskRef: string
  title: string
  status: string
  proof: string
  reward: number | null
  lastMovedAt: TimeValue
}

/** Each proof once, best first, and the indexes of each owner's own. */
interface TaskProofIndex {
  proofs: TeamHubMemberTaskProof[]
  indexesByOwner: Map<string, number[]>
}

const DONE_STATUSES = new Set(['complete', 'completed', 'done', 'passed', 'reviewed'])
const FAILED_STATUSES = new Set(['blocked', 'failed', 'stopped'])

/** One pass over the tasks serves all members. */
export function indexTaskProofs(projection: TaskProjection | null): TaskProofIndex {
  const ranked = recordsIn(projection?.tasks)
    .flatMap(task => {
      const proof = taskProof(task)
      return proof
        ? { task, proof, score: memberTaskProofScore(proof), at: numericTimestamp(proof.lastMovedAt) ?? 0 }
        : []
    })
    .sort((one, other) => other.score - one.score || other.at - one.at)
  const indexesByOwner = new Map<string, number[]>()
  for (const [index, { task }] of ranked.entries()) {
    for (const key of ownerKeys(task)) addTo(indexesByOwner, key, index)
  }
  return { proofs: ranked.map(({ proof }) => proof), indexesByOwner }
}

/** Best first. */
export function memberTaskProofs(
  actor: TeamHubActor,
  { proofs, indexesByOwner }: TaskProofIndex,
): TeamHubMemberTaskProof[] {
  if (actor.kind !== 'member') return []
  const keys = unique([lastIdPart(actor.id), actor.label, actor.id].map(normalizeMemberOwnerKey))
  const indexes = new Set(keys.flatMap(key => indexesByOwner.get(key) ?? []))
  return [...indexes].sort((one, other) => one - other).map(index => proofs[index]!)
}

export const bestMemberTaskProof = (bestFirst: readonly TeamHubMemberTaskProof[]) => bestFirst[0]

/** A reward up to 5 is a count of stars. */
export function memberTaskProofScore({ reward, status, proof }: TeamHubMemberTaskProof): number {
  if (reward !== null) return reward <= 5 ? reward * 18 : normalizedMemberScore(reward)!
  if (FAILED_STATUSES.has(normalizeTaskStatus(status))) return PROOF_SCORES.failed
  return proof ? PROOF_SCORES.passed : PROOF_SCORES.unproved
}

export const memberTaskProofLine = ({ taskRef, title, reward, proof }: TeamHubMemberTaskProof): string =>
  joinParts(
    [
      `Task proof: ${taskRef} ${title}`,
      reward !== null && `reward ${reward}`,
      proof && `- ${clipPacketLine(proof, 90)}`,
    ],
    ' ',
  )

function taskProof(task: TaskProjectionTask): TeamHubMemberTaskProof | null {
  const newestFirst = sortedBy(reviewEvents(task), event => -(numericTimestamp(event.created_at) ?? 0))
  const reward =
    numberOf(task.review?.reward) ??
    newestFirst.map(event => numberOf(event.payload?.reward)).find(reward => reward !== null) ??
    null
  const status = statusOf(task)
  const hasEnded = DONE_STATUSES.has(status) || FAILED_STATUSES.has(status) || !!task.done_at
  if (reward === null && !hasEnded) return null

  const proof =
    textOf(task.review?.proof) ||
    newestFirst.map(event => event.payload?.proof).find(hasText) ||
    textOf(task.review?.lesson) ||
    textOf(listOf(task.messages).find(message => message?.content)?.content)
  if (reward === null && !proof && !taskIsReviewed(task)) return null

  return {
    taskId: task.id,
    taskRef: taskDisplayRef(task),
    title: taskDisplayTitle(task, 96),
    status: task.status,
    reward,
    proof,
    lastMovedAt: task.updated_at || task.done_at || latestTaskActivityAt(task),
  }
}

function ownerKeys(task: TaskProjectionTask): string[] {
  const { assigned_to, delegate_to, delegated_to, tuskel_assignee, tuskel_member } = task.metadata ?? {}
  const holders = [taskMemberOwner(task), task.claimed_by, task.owner]
  const delegates = [assigned_to, delegate_to, delegated_to, tuskel_assignee, tuskel_member]
  const authors = [...listOf(task.events), ...listOf(task.messages)].map(entry => entry?.actor)
  return unique([...holders, ...delegates, ...authors]).map(normalizeMemberOwnerKey)
}

const normalizeMemberOwnerKey = oncePerWord(name =>
  cleanMemberOwner(name)
    .replace(/[_\s]+/g, '-')
    .toLowerCase(),
)
