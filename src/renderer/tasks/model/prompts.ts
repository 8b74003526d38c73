/** What the board says to the agent in a task's chat. */
import { trimmedTextOf } from '../../../lib/base/json/fields'
import { markedData } from '../../../lib/base/text/markedData'
import { taskDisplayRef } from '../../../lib/tasks/taskDisplay'
import type { TaskAutomationMode } from '../../../types'
import { labelled, lines } from '../../chat/prompts/promptText'
import type { TaskBoardItem } from './boardState'
import { humanNeedsForTask, LANE_LABELS, laneForTask } from './lanes'
import type { ExecutionPolicy } from './policy'
import { STAGE_UPDATE_REQUEST } from './stageUpdate'

export function buildTaskChatPrompt(
  { project, task }: TaskBoardItem,
  head: string,
  policy: ExecutionPolicy,
  { owner, notes, isToBeDone = false }: { owner?: string; notes?: string; isToBeDone?: boolean } = {},
): string {
  const fact = (name: string, value: unknown) => labelled(`- ${name}: `, trimmedTextOf(value))
  return lines(
    head,
    'Task context:',
    fact('title', task.title),
    fact('board_lane', LANE_LABELS[laneForTask(task)]),
    fact('status', task.status),
    fact('tag', task.tag),
    fact('human_needed', humanNeedsForTask(task).join(', ')),
    fact('owner', owner),
    fact('project', project.name),
    fact('workspace', project.path),
    fact('objective', task.objective),
    fact('proof', task.review?.proof),
    fact('lesson', task.review?.lesson),
    labelled('What was asked for:\n', notes && markedData('task_notes', notes)),
    'Execution policy:',
    fact('driver', policy.driver),
    fact('reviewer', policy.reviewer),
    fact('timebox', policy.timebox),
    // "Get it done" asks for no more shaping.
    !isToBeDone && automationPolicyText('manual'),
    'Use this same task chat as the working room. Update the task DB as state changes with `nuvro task say`, `nuvro task claim`, `nuvro task ready --proof`, and request approval only when proof is real.',
    'Work the task directly. Validate with concrete proof before claiming it is done.',
    'If the task cannot fit one pass, report the blocker and the next smallest task.',
  )
}

export function automationPolicyText(mode: TaskAutomationMode): string {
  switch (mode) {
    case 'turbo':
      return lines(
        'Automation: turbo.',
        'Move aggressively through plan and do, keep the task DB updated, and stop only when the card is review-ready with concrete proof for the human to approve.',
        'Ask the human only for legal, destructive, credential, spending, or genuinely ambiguous product calls.',
      )
    case 'auto':
      return lines(
        'Automation: auto.',
        'Shape the task, execute the smallest safe slice, update the task DB, and bring it to Review with proof.',
        'Ask at most two human clarification questions only when the plan cannot move safely without them.',
      )
    default:
      return lines(
        'Automation: manual.',
        'Use this chat to shape the task and make the next step obvious before execution.',
        'Ask concise human clarification questions when the card is still half-baked.',
      )
  }
}

/** Takes a task further, as far as the automation mode lets the agent go alone. */
export const advancePrompt = ({ task }: TaskBoardItem, head: string, mode: TaskAutomationMode): string =>
  lines(
    head,
    `Task ${taskDisplayRef(task)}: ${task.title}`,
    labelled('Objective: ', trimmedTextOf(task.objective)),
    automationPolicyText(mode),
    STAGE_UPDATE_REQUEST,
  )

export const getItDoneMessage = (owner: string): string =>
  lines(
    'Get it done.',
    `Owner: ${owner}.`,
    'Claim if needed, run the smallest safe implementation path, update the task trail, and bring it back to Review with concrete proof.',
  )

const VERIFY = 'Verify this is actually done before I accept it.'

export const contractVerificationMessage = (contractPrompt: string): string => lines(VERIFY, contractPrompt)
