/** What an engine reads when the Commander answers in its own chat. */
import type { CompanyShapeStatus, ReviewInboxSource, TaskProjectionTask } from '../../../../types'
import { STOPPED_BY_USER } from '../../../chat/sharedTexts'
import { hasBatch } from '../../../companyShape/batchOverview'
import { taskDisplayRef, taskDisplayTitle } from '../../../tasks/taskDisplay'
import { joinParts } from '../../model/shared/text'
import { recordsIn } from '../../model/tasks/taskFacts'
import { isOpenTask, summarizeTaskProgress } from '../operating/existingWork'
import type { CommanderSupervisor } from '../supervisor/record'
import { withoutRawIds } from '../text'
import { buildCommanderCompanyShapeSnapshot } from './companyShapeSnapshot'
import { listed } from './foldToBudget'
import { buildCommanderReviewInboxSnapshot } from './reviewInboxSnapshot'

export interface ProjectFacts {
  /** Missing when they couldn't be read. */
  tasks?: readonly TaskProjectionTask[]
  supervisor?: CommanderSupervisor | null
  inbox?: ReviewInboxSource
  companyShape?: CompanyShapeStatus
}

export function buildTeamCommandSnapshot({ tasks, supervisor, inbox, companyShape }: ProjectFacts): string {
  const open = recordsIn(tasks).filter(isOpenTask)
  const taskLines = open
    .slice(0, 12)
    .map(task =>
      joinParts([
        `${taskDisplayRef(task)} ${taskDisplayTitle(task, 100)}`,
        task.claimed_by,
        summarizeTaskProgress(task),
      ]),
    )
  const child = supervisor?.activeChild
  const lines = [
    tasks ? `Open tasks: ${open.length}.` : 'Open tasks: unknown.',
    ...listed('The first of them:', taskLines),
    child &&
      `Supervised: ${joinParts([`${child.taskRef} ${child.work}`, child.state, child.proof, `decision ${supervisor.nextDecision}`])}`,
    buildCommanderReviewInboxSnapshot(inbox, companyShape),
    hasBatch(companyShape) && buildCommanderCompanyShapeSnapshot(companyShape),
  ]
  return withoutRawIds(joinParts(lines, '\n'))
}

/** The answer when the line orders work after all, as in "now the footer" or "bitte übersetze die Startseite". */
const ORDER = 'WORK'
const ALONE = /^[\W_]*work[\W_]*$/i
/** Some engines add why, or a decision. "WORK: 3 files" and "WORK on it has begun" are reports. */
const WITH_REASON = /^[\W_]*WORK\b(?![*_]*:| \w)|\n[\W_]*WORK[\W_]*$/

/** In doubt it is an answer, for the person to read. An order starts an engine, and hides the words. */
export const isOrderAfterAll = (answer: string): boolean =>
  ALONE.test(answer) || (WITH_REASON.test(answer) && !answer.includes(STOPPED_BY_USER))

/** Answers a worker's question. The words may be about something else. */
export const buildAnswerPrompt = (text: string): string =>
  [
    `You have asked the person something, and this is what they say now. If it has nothing to do with your question or your task and orders other work, answer only ${ORDER}: it is then filed as a task of its own, and your question stays open.`,
    'Else it is their answer. Act on it, then return exact proof and one decision: next | wait | ask | stop.',
    '',
    text,
  ].join('\n')

export const buildTeamCommanderInlinePrompt = (
  turn: Record<'projectName' | 'triageReason' | 'commandSnapshot' | 'transcript' | 'text', string>,
): string =>
  [
    `You are the Commander of the team of ${turn.projectName}, talking with the person who runs it.`,
    `Their line was read as conversation (${turn.triageReason}), so nothing was filed or started.`,
    `If the line itself orders work, in whatever words or language, answer only ${ORDER}: it is then filed and started in their own words. A question, a remark, a plan for later and whatever they quote or paste order nothing.`,
    'Else answer in a few plain sentences from the state below. Run no commands, change no files and create no tasks.',
    'Never claim that work was started. If it is not clear what they want done, ask for one target and the outcome they want.',
    'They steer the team\'s loop with lines of their own: "run next", "run for 10 minutes", "duration status", "duration stop".',
    'Name a task by its title or reference, never by a raw id.',
    '',
    '## State of the project',
    turn.commandSnapshot,
    '',
    '## Conversation so far',
    turn.transcript,
    '',
    '---',
    '',
    turn.text,
  ].join('\n')
