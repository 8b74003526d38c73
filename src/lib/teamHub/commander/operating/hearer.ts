/** Who gets a typed line. Facts come before words: a worker that has asked gets the answer, however short. */
import { TASK_LEAD_IN } from '../../commands/commandWords'
import { parseTeamHubGoalCommand } from '../../commands/goalCommand'
import * as controls from '../controls/parseControl'
import { commandForm } from '../text'
import { buildOperatingCommand } from './buildCommand'
import { isGreeting, POLITE } from './triage'

export type Hearer = 'control' | 'worker' | 'task' | 'talk'

export interface LineFacts {
  /** A worker has asked the person something. */
  isWorkerWaiting: boolean
}

export function hearerOf(line: string, { isWorkerWaiting }: LineFacts): Hearer {
  // Each function of `parseControl` knows some lines for the loop.
  if (Object.values(controls).some(isFor => isFor(line))) return 'control'
  if (isWorkerWaiting && isAnswer(line)) return 'worker'
  return buildOperatingCommand(line, { projectId: '' }).triage.createsTask ? 'task' : 'talk'
}

const isAnswer = (line: string): boolean =>
  !isQuestion(line) && !isGreeting(line) && !isNewTask(line) && line.trim() !== ''

const isNewTask = (line: string): boolean =>
  Boolean(parseTeamHubGoalCommand(line)) ||
  new RegExp(TASK_LEAD_IN).test(commandForm(line).replace(POLITE, ''))

const BE = "(?:['’]?s|['’]?re|is|are|was|were|do|does|did|has|have|had|can|could|will|would|should)"
const SOMEBODY = '(?:i|you|we|they|he|she|it|this|that|there|the|my|your|our|any|all|every|some|an?)'
const QUESTION = new RegExp(
  `^(?:what|why|how|when|where|who|which)(?: \\w+)? ?${BE}\\b|^(?:is|are|was|were|does|did|has|should) ${SOMEBODY}\\b|^do (?:i|you|we|they)\\b` +
    '|^(?:status|any (?:news|updates?)|(?:show|tell|remind) me|explain|list|why)\\b',
)
const ASKS =
  /^(?:what|why|how|when|where|who|which|is|are|was|were|does|did|has|should|do (?:i|you|we|they))\b.*\?\s*$/is
const SUGGESTS = /^(?:(?:how|what) about\b|why not$|who cares$)/

/** "Which one is cheaper?" asks, "when the beans are ripe" answers. */
function isQuestion(line: string): boolean {
  const form = commandForm(line).replace(POLITE, '')
  if (SUGGESTS.test(form)) return false
  return QUESTION.test(form) || ASKS.test(line.trim().replace(POLITE, ''))
}
