/** The facts behind a worker's plain cards. They follow the card in its message, and the chat folds them away. */
import { cut, withoutRawIds } from '../text'
import type { CommanderSupervisorBoundary } from './boundary'
import { commanderSupervisorUpdateHeading, supervisorProofLine } from './cards'
import { RUNNING_CHILD } from './record'

const LEAD_IN = '\n\nDetails: '

export interface Handover {
  /** The task's goal, else the person's words. */
  intent: string
  work: string
  /** False for a task that was found. */
  created?: boolean
  engine: string
}

export const withDetails = (card: string, details: string): string => card + LEAD_IN + withoutRawIds(details)

export function splitDetails(text: string): { card: string; details: string } {
  const [card = '', details = ''] = text.split(LEAD_IN)
  return { card, details }
}

export const handoverDetails = (taskRef: string, { intent, work, created, engine }: Handover): string =>
  [
    `${taskRef} · ${engine}`,
    `Intent: ${cut(intent)}`,
    `Work: ${cut(work)}`,
    `Action: ${created ? 'created' : 'reused'} task; starting child worker`,
    `State: ${RUNNING_CHILD.state}`,
    'Next: Keep going here',
    'Proof: pending',
    '',
    RUNNING_CHILD.intro,
    `Action: ${RUNNING_CHILD.action}`,
    `Next: ${RUNNING_CHILD.next}`,
  ].join('\n')

export const reportDetails = (
  taskRef: string,
  answer: string,
  boundary: CommanderSupervisorBoundary,
): string =>
  `${commanderSupervisorUpdateHeading(taskRef, boundary)}:\n${supervisorProofLine(answer, boundary)}\nWhy: ${boundary.reason}`
