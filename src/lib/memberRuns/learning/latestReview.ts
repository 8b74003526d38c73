import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { scopeMemberEvidenceTasks } from '../alwaysOn/evidence'
import { clip, type Review, taskIdOf, workItemIds } from './trial'

export interface ReviewSources {
  goal?: unknown
  target: string
  /** The prior trial of this work. */
  previous?: Fields | null
  tasks?: unknown
  member: string
}

/** The newest judgement of this work that comes with a time and a proof. A member is never its own reviewer. */
export function latestReview({ goal, target, previous, tasks, member }: ReviewSources): Review | null {
  const related = [...workItemIds(target), ...listOf(previous?.task_ids), recordOf(previous?.review).id]
  const ownTasks = scopeMemberEvidenceTasks(tasks, { member })
  const reviews = [
    ...listOf(recordOf(goal).experiments).map(recordOf).flatMap(reviewOfExperiment),
    ...ownTasks.filter(task => related.includes(taskIdOf(task))).flatMap(task => reviewOfTask(task, member)),
  ].filter(({ id, at, proof }) => id && proof && Number.isFinite(Date.parse(at)))
  return reviews.sort((one, other) => Date.parse(other.at) - Date.parse(one.at))[0] ?? null
}

function reviewOfExperiment({ id, status, reviewed_at, lesson, title, proof }: Fields): Review[] {
  if (status !== 'accepted' && status !== 'discarded') return []
  return [
    { id: textOf(id), status, at: textOf(reviewed_at), lesson: clip(lesson || title), proof: clip(proof) },
  ]
}

function reviewOfTask(task: Fields, member: string): Review[] {
  const [id, metadata, review] = [taskIdOf(task), recordOf(task.metadata), recordOf(task.review)]
  const isByAnother = (name: unknown) => ![member.toLowerCase(), ''].includes(clip(name).toLowerCase())
  if (metadata.approval_status === 'revise' && isByAnother(metadata.human_revision_by)) {
    const [at, proof] = [textOf(metadata.human_revision_at), clip(metadata.human_revision_note)]
    return [{ id, status: 'revise', at, lesson: clip(task.title), proof }]
  }
  if (
    task.status === 'done' &&
    metadata.approval_status === 'accepted' &&
    isByAnother(metadata.accepted_by)
  ) {
    const lesson = clip(review.lesson || metadata.latest_agent_lesson || task.title)
    const proof = clip(review.proof || metadata.latest_agent_proof)
    return [{ id, status: 'accepted', at: textOf(metadata.accepted_at), lesson, proof }]
  }
  return []
}
