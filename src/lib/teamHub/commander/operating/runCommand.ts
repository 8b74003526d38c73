/** Turns a line into at most one task: the one to go on with, the one that the same line made before, or a new one. */
import type { Bridge } from '../../../../../bridge/page'
import type { Backend, TaskAskTarget, TaskProjectionTask } from '../../../../types'
import { collapseSpaces } from '../../../base/text/plainText'
import { taskDisplayRef, taskThreadId } from '../../../tasks/taskDisplay'
import type { TeamHubChatTurn } from '../../commands/taskCapture'
import type { TeamHubCommandIntent } from '../../model/types'
import {
  buildOperatingCommand,
  DEFAULT_OWNER,
  type OperatingCommand,
  type OperatingCommandContext,
} from './buildCommand'
import {
  CONTINUE_NOTE,
  findContinueTargetTask,
  findSameCommandTask,
  isProgressNoted,
  summarizeTaskProgress,
  taskGoalText,
} from './existingWork'
import { type OperatingCommandTriage, triageFor } from './triage'

export interface OperatingCommandRequest {
  text: string
  context: OperatingCommandContext
  source?: string
  bridge: Partial<Pick<Bridge, 'claimTask' | 'noteTask' | 'delegateTask' | 'createTask'>>
  existingTasks?: readonly TaskProjectionTask[]
  /** For `buildOperatingCommand`. */
  saidBefore?: readonly TeamHubChatTurn[]
}

interface Outcome {
  ok: true
  created: boolean
  duplicate: boolean
  owner: string
  targetBackend: Backend
  prompt: string
  triage: OperatingCommandTriage
}

export interface DelegatedCommand extends Outcome {
  mode: 'delegate'
  taskId: string
  taskRef: string
  taskTitle: string
  threadId: string
  codexModel: string
  taskTarget: TaskAskTarget & { projectId: string; projectPath: string }
  task?: TaskProjectionTask
}

export interface AnsweredCommand
  extends Outcome,
    Record<'taskId' | 'taskRef' | 'taskTitle' | 'threadId' | 'taskTarget', null> {
  mode: 'answer' | 'ask'
  assistant: string
  reason: string
  intent: TeamHubCommandIntent
}

export type OperatingCommandResult = DelegatedCommand | AnsweredCommand

/** Rejects with an error for the person. Repeats no request. */
export async function runOperatingCommand({
  text,
  context,
  source,
  bridge,
  existingTasks = [],
  saidBefore,
}: OperatingCommandRequest): Promise<OperatingCommandResult> {
  const command = buildOperatingCommand(text, context, source, saidBefore)
  const { owner, triage } = command
  const { projectId, projectPath } = context
  if (!command.text) throw new Error('Command is empty.')
  if (!projectPath) throw new Error('No local project path is available.')
  if (!triage.createsTask) return answered(command, triage)

  const claim = async (taskId: string) => bridge.claimTask?.({ projectPath, taskId, owner })
  // A note only keeps the record; the work goes on without it.
  const note = (taskId: string, actor: string, ...lines: string[]) =>
    bridge.noteTask?.({ projectPath, taskId, note: lines.join('\n'), actor }).catch(() => {})

  const delegated = (
    taskId: string,
    task: TaskProjectionTask | undefined,
    created: boolean,
  ): DelegatedCommand => {
    const taskTitle = collapseSpaces(task?.title) || command.title
    const target = {
      projectId,
      projectPath,
      taskId,
      taskTitle,
      owner,
      teamMember: owner,
      note: command.typed,
    }
    return {
      ...outcomeOf(command),
      mode: 'delegate',
      created,
      duplicate: !created,
      taskId,
      taskRef: taskDisplayRef(task ?? taskId),
      taskTitle,
      threadId: taskThreadId(projectId, taskId),
      codexModel: command.codexModel,
      taskTarget: { ...target, lane: 'doing', automationMode: 'auto' },
      task,
    }
  }

  async function takeUp(task: TaskProjectionTask, remarks: string[]): Promise<DelegatedCommand> {
    // The owner has usually claimed it.
    await claim(task.id).catch(() => {})
    if (remarks.length > 0)
      await note(
        task.id,
        DEFAULT_OWNER,
        ...remarks,
        `Operating source: ${command.source}.`,
        `Input: ${command.typed}`,
      )
    return delegated(task.id, task, false)
  }

  if (triage.reason === 'continue_active_work') {
    const task = findContinueTargetTask(existingTasks, owner, context.activeGoal)
    if (!task) return answered(command, triageFor('continue_needs_target'))
    const progress = summarizeTaskProgress(task)
    const remarks = isProgressNoted(task, progress) ? [] : [CONTINUE_NOTE, `Progress: ${progress}`]
    return { ...(await takeUp(task, remarks)), prompt: continuePrompt(command, context, task, progress) }
  }

  const same = findSameCommandTask(existingTasks, command)
  if (same) return takeUp(same, ['Repeated operating command deduped into this existing task.'])

  const filed = { projectPath, title: command.title, tag: command.tag, note: command.note, actor: 'human' }
  const made = await (bridge.delegateTask?.({ ...filed, owner, via: 'local' }) ?? bridge.createTask?.(filed))
  if (!made?.ok) throw new Error(made?.error || 'Could not create operating command task.')
  const taskId = made.task_id || made.task?.id
  if (!taskId) throw new Error('Operating command task was created without an id.')
  const claimed = await claim(taskId)
  if (claimed && !claimed.ok)
    throw new Error(claimed.error || `Could not claim ${taskDisplayRef(made.task ?? taskId)}.`)
  await note(taskId, 'Nuvro', `Linked task thread: ${taskThreadId(projectId, taskId)}`)
  return delegated(taskId, claimed?.task ?? made.task, true)
}

const outcomeOf = ({ owner, targetBackend, prompt, triage }: OperatingCommand) =>
  ({ ok: true, created: false, duplicate: false, owner, targetBackend, prompt, triage }) as const

const answered = (command: OperatingCommand, triage: OperatingCommandTriage): AnsweredCommand => ({
  ...outcomeOf(command),
  mode: triage.mode === 'ask' ? 'ask' : 'answer',
  triage,
  assistant: triage.assistant,
  reason: triage.reason,
  intent: command.intent,
  taskId: null,
  taskRef: null,
  taskTitle: null,
  threadId: null,
  taskTarget: null,
})

function continuePrompt(
  { owner, source, targetBackend, codexModel }: OperatingCommand,
  { engineModel }: OperatingCommandContext,
  task: TaskProjectionTask,
  progress: string,
): string {
  const goal = taskGoalText(task)
  return [
    `Selected Team member: ${owner}.`,
    `Operating source: ${source}.`,
    `Execution engine: ${targetBackend} (${engineModel || codexModel}).`,
    `Keep working: continue existing task ${taskDisplayRef(task)} toward the same goal${goal && ` (${goal})`}; do not create a new task.`,
    `Progress so far: ${progress}`,
    'Do not restart or repeat work that already has proof; pick up from the latest state and produce new concrete progress.',
    'Return the new progress with proof and one decision: next | wait | ask | stop.',
  ].join('\n')
}
