/** What the board says about a task in one line. */

import { hasText, listOf, textOf, trimmedTextOf } from '../../../lib/base/json/fields'
import { oneLine } from '../../../lib/base/text/plainText'
import { pluralize } from '../../../lib/base/text/pluralize'
import { isStoppedByPerson } from '../../../lib/tasks/stoppedByPerson'
import type { TaskProjectionTask } from '../../../types'
import { humanNeedsForTask, laneForTask, taskOwner } from './lanes'

export function taskNextMoveLine(task: TaskProjectionTask): string {
  if (isStoppedByPerson(task)) return 'Stopped. Add it again if you want it after all.'
  const { review, lineage, metadata } = task
  if (hasText(review?.next_task)) return `Next task: ${oneLine(review.next_task, 140)}`
  if (hasText(lineage?.next_task_suggestion))
    return `Suggested next: ${oneLine(lineage.next_task_suggestion, 140)}`

  const needs = humanNeedsForTask(task)
  if (needs.includes('clarify') || needs.includes('answer'))
    return 'Answer the open question, then lock owner and proof target.'
  if (needs.includes('approve')) return 'Approve proof or send it back with one concrete correction.'
  if (needs.includes('decision')) return 'Decide unblock path, reject with proof, or split the next task.'

  switch (laneForTask(task)) {
    case 'capture':
      return listOf(task.messages).length > 0
        ? 'Promote this into a plan with owner, exit condition, and verifier.'
        : 'Shape the raw idea into a plan before assigning execution.'
    case 'plan':
      return hasText(metadata?.verify)
        ? 'Approve the plan, then run the verifier before execution continues.'
        : 'Define the verifier and proof target before execution starts.'
    case 'doing':
      return taskOwner(task)
        ? `Get proof from ${taskOwner(task)} and move the task to review.`
        : 'Claim an owner, produce proof, then move the task to review.'
    case 'validate':
      return hasText(review?.proof)
        ? 'Review the proof, capture the lesson, then accept the receipt.'
        : 'Attach proof before this can be approved.'
    case 'done':
      return hasText(review?.lesson)
        ? 'Keep the receipt and reuse the lesson in the next task.'
        : 'Archive the receipt or add a lesson if this should compound.'
  }
}

/** The next move, without words such as gate, owner and verifier. */
export function plainMoveLine(task: TaskProjectionTask): string {
  if (isStoppedByPerson(task)) return 'You stopped it. There is nothing left for you to do.'
  const needs = humanNeedsForTask(task)
  if (needs.includes('clarify') || needs.includes('answer'))
    return 'Answer the question. Then say who does it, and how you will see that it is done.'
  if (needs.includes('decision')) return 'It is stuck. Say how to go on, or stop it.'
  return {
    capture: 'Say what should come of it. A chat helps you with that.',
    plan: 'Look at the plan. With your yes, the work begins.',
    doing: 'Somebody works on it. You get to see the result.',
    validate: 'Look at the result: accept it, or say what to change.',
    done: 'It is done. There is nothing left for you to do.',
  }[laneForTask(task)]
}

export function proofTargetLine(task: TaskProjectionTask): string {
  const { review, metadata } = task
  if (hasText(review?.proof)) return `Proof: ${oneLine(review.proof, 150)}`
  if (hasText(metadata?.verify)) return `Verifier: ${oneLine(metadata.verify, 150)}`
  const trail = taskTrailLine(task)
  return trail ? `Evidence: ${trail}` : 'No proof target attached yet.'
}

/** "3 events, 1 note"; empty for a task without either. */
export function taskTrailLine({ history, events, messages }: TaskProjectionTask): string {
  const eventCount = history?.event_count ?? listOf(events).length
  const noteCount = history?.message_count ?? listOf(messages).length
  return eventCount > 0 || noteCount > 0
    ? `${pluralize(eventCount, 'event')}, ${pluralize(noteCount, 'note')}`
    : ''
}

export const taskProof = ({ review, metadata }: TaskProjectionTask): string =>
  trimmedTextOf(review?.proof) || trimmedTextOf(metadata?.latest_agent_proof)

/** Agents and the tool quote a task's whole id. A person is shown its beginning, as in a task's reference. */
export const withShortIds = (text: unknown): string =>
  textOf(text).replace(/01[0-9A-HJKMNP-TV-Z]{24}/g, id => id.slice(0, 8))

/** "human_accept_waiting" reads "Human accept waiting". */
export const readable = (id: unknown): string =>
  textOf(id)
    .replace(/[-_]+/g, ' ')
    .replace(/^./, first => first.toUpperCase())
