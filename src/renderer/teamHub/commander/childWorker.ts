/** Runs a command's task in the task's own chat, and keeps the Commander's chat and record up with it. */
import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import { taskDisplayRef, taskThreadId } from '../../../lib/tasks/taskDisplay'
import { DEFAULT_OWNER } from '../../../lib/teamHub/commander/operating/buildCommand'
import { taskGoalText } from '../../../lib/teamHub/commander/operating/existingWork'
import type { DelegatedCommand } from '../../../lib/teamHub/commander/operating/runCommand'
import {
  type CommanderSupervisorBoundary,
  evaluateCommanderSupervisorBoundary,
} from '../../../lib/teamHub/commander/supervisor/boundary'
import {
  afterReport,
  afterStart,
  CUT_OFF,
  isUnreported,
} from '../../../lib/teamHub/commander/supervisor/record'
import { buildLoopSupervisorSidecarPrompt } from '../../../lib/teamHub/commander/supervisor/sidecarPrompt'
import type { Project, RoomMessageMeta } from '../../../types'
import type { Chats, SendOptions } from '../../chat/model'
import { engineDisplayLabel, LOCAL_ORDER } from '../../engines/engineNames'
import { startTaskTurn } from '../../tasks/startTaskTurn'
import type { TeamPanel } from '../state/teamPanel'
import type { CommanderLog, CommanderProject } from './commanderLog'
import { type ChildWorkerRun, createWorkerCallbacks, reportMeta } from './workerCallbacks'

export type ChildWork = Pick<
  DelegatedCommand,
  'taskId' | 'taskRef' | 'taskTitle' | 'threadId' | 'owner' | 'targetBackend' | 'prompt'
> &
  Partial<Pick<DelegatedCommand, 'codexModel' | 'created' | 'task'>>

/** Who asked for the work. */
export type Asker = Pick<ChildWorkerRun, 'origin' | 'onStart' | 'onResult' | 'onOrder'>

export interface ChildWorkerNeeds {
  bridge: Pick<Bridge, 'noteTask' | 'getChatWindowState' | 'readTaskProjection'>
  chats: Chats
  panel: Pick<TeamPanel, 'setCommandNotice' | 'reloadTaskProjection'>
  log: CommanderLog
  stopChats(threadIds: string[]): void
}

export type ChildWorkers = ReturnType<typeof createChildWorkers>

export function createChildWorkers({ bridge, chats, panel, log, stopChats }: ChildWorkerNeeds) {
  const isRunning = (threadId: string) => chats.state.getState().runningThreads.has(threadId)
  /** Children whose end this page reports: project ids by thread id. */
  const watched = new Map<string, string>()

  /** Settles once the engine has the turn, long before its end. */
  async function start(
    project: CommanderProject,
    work: ChildWork,
    words: string,
    asker: Asker = {},
  ): Promise<void> {
    const { taskId, taskRef, taskTitle, threadId } = work
    const post = (text: string, meta?: RoomMessageMeta) =>
      log.add(project.id, 'assistant', text, { taskId, taskRef, ...meta, threadId })
    if (isRunning(threadId)) return post('I am already on that. I will report back here when it changes.')

    const child = { taskRef, work: taskTitle, backend: engineDisplayLabel(work.targetBackend) }
    const handover = {
      intent: (work.task && taskGoalText(work.task)) || words,
      work: taskTitle,
      created: work.created,
      engine: LOCAL_ORDER.includes(work.targetBackend) ? `Local ${child.backend}` : child.backend,
    }
    const known = () => log.supervisorOf(project.id)
    const { onCommanderWorkerStart, onCommanderWorkerResult } = createWorkerCallbacks(
      { ...work, origin: 'team', ...asker, projectId: project.id, handover },
      {
        panel,
        post,
        judge: answer => judge(threadId, answer),
        recordReport: (boundary, answer) =>
          log.changeSupervisor(project, afterReport(known(), child, answer, boundary, Date.now())),
        followUp: (boundary, answer) => followUp(project, work, boundary, answer),
      },
    )
    watched.set(threadId, project.id)
    await begin(project, work, words, {
      onBackgroundStart(turn) {
        void log.changeSupervisor(project, afterStart(known(), child, words, Date.now()))
        onCommanderWorkerStart(turn)
      },
      onBackgroundResult: onCommanderWorkerResult,
    })
  }

  /** Stops the project's children and side work, also another window's. Each reports as stopped. */
  function stop(projectId: string): void {
    const own = [...watched.keys()].filter(child => watched.get(child) === projectId)
    const mentioned = log.messagesOf(projectId).flatMap(({ meta }) => meta?.threadId ?? [])
    stopChats([...own, ...mentioned].flatMap(child => [child, sidecarOf(child)]))
  }

  /** A reload or a quit ends a child's turn, and also the page that would report it. */
  async function reportLost(project: Pick<Project, 'id' | 'path'>): Promise<void> {
    for (const child of log.supervisorOf(project.id)?.children.filter(isUnreported) ?? []) {
      const meta = await placeOf(child.taskRef, project)
      const threadId = meta?.threadId
      if (!threadId || watched.has(threadId)) continue
      const held = await bridge.getChatWindowState({ threadId }).catch(() => undefined)
      if (!held?.editable || watched.has(threadId)) continue
      watched.set(threadId, project.id)
      const boundary = evaluateCommanderSupervisorBoundary({ body: CUT_OFF, status: 'stopped' })
      log.add(project.id, 'assistant', CUT_OFF, { ...meta, ...reportMeta(boundary) })
      await log.changeSupervisor(
        project,
        afterReport(log.supervisorOf(project.id), child, CUT_OFF, boundary, Date.now()),
      )
    }
  }

  /** After a kill the log may lack the place, but not the tasks. */
  async function placeOf(
    taskRef: string,
    { id, path }: Pick<Project, 'id' | 'path'>,
  ): Promise<RoomMessageMeta | undefined> {
    const message = log.messagesOf(id).findLast(({ meta }) => meta?.taskRef === taskRef)
    if (message?.meta?.threadId || !path) return message?.meta
    const read = await bridge.readTaskProjection(path).catch(() => undefined)
    const task = read?.projection?.tasks.find(task => taskDisplayRef(task) === taskRef)
    return task && { taskId: task.id, taskRef, threadId: taskThreadId(id, task.id) }
  }

  /** After a failure, a stop or a question the words may not say so. */
  function judge(threadId: string, body: string): CommanderSupervisorBoundary {
    const messages = chats.state.getState().messagesByThread[threadId]
    const outcome = messages?.findLast(({ turnOutcome }) => turnOutcome)?.turnOutcome
    const status = outcome === 'done' ? undefined : outcome?.replace('needs_you', 'needs_user')
    return evaluateCommanderSupervisorBoundary({ body, status })
  }

  function begin(project: CommanderProject, work: ChildWork, words: string, options: SendOptions) {
    const { taskId, taskRef, taskTitle: title, threadId, owner, prompt, targetBackend, codexModel } = work
    const turn = {
      projectId: project.id,
      projectPath: project.path ?? '',
      threadId,
      task: { taskId, taskRef, title, owner },
      teamMember: owner === DEFAULT_OWNER ? undefined : owner,
      engine: { backend: targetBackend, codexModel },
      words,
      prompt,
    }
    return startTaskTurn(chats, turn, options)
  }

  /** Side work beside an open question starts at once. While proof is awaited, the team's loop gets it as a note. */
  async function followUp(
    project: CommanderProject,
    work: ChildWork,
    { decision, sidecar }: CommanderSupervisorBoundary,
    answer: string,
  ) {
    const { taskId, taskRef, taskTitle } = work
    const threadId = sidecarOf(work.threadId)
    if (!sidecar || isRunning(threadId)) return
    if (decision === 'wait') {
      const note = `Supervisor decision: wait\n${sidecar}`
      return void (await bridge.noteTask({
        projectPath: project.path ?? '',
        taskId,
        note,
        actor: DEFAULT_OWNER,
      }))
    }
    const prompt = buildLoopSupervisorSidecarPrompt({
      parentTaskRef: taskRef,
      parentTaskTitle: taskTitle,
      decision,
      sidecar,
      childReport: answer,
    })
    const lane = { ...work, threadId, prompt, taskTitle: `Sidecar: ${taskTitle}` }
    // The reply isn't news of the task.
    const notice = await begin(project, lane, sidecar, { taskContext: undefined }).then(
      chat =>
        `Loop Supervisor started a safe sidecar. It only checks and plans, and decides nothing for you.\nState: safe sidecar ${chat === 'made' ? 'started' : 'reused'}.`,
      error => `Side work could not start: ${messageOf(error)}`,
    )
    log.add(project.id, 'assistant', notice, { threadId })
  }

  return { start, stop, reportLost }
}

const sidecarOf = (threadId: string) => `${threadId}_sidecar`
