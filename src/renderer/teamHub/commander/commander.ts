/** The team's orchestrator. Takes a line for a control, an answer to a worker, talk or new work, in this order. */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { createKeyedQueue } from '../../../lib/base/async/keyedQueue'
import { taskDisplayRef, taskThreadId } from '../../../lib/tasks/taskDisplay'
import { buildAnswerPrompt } from '../../../lib/teamHub/commander/context/inlinePrompt'
import type { CommanderLine, CommanderMessage } from '../../../lib/teamHub/commander/context/transcript'
import { DEFAULT_OWNER } from '../../../lib/teamHub/commander/operating/buildCommand'
import { hearerOf } from '../../../lib/teamHub/commander/operating/hearer'
import { runOperatingCommand } from '../../../lib/teamHub/commander/operating/runCommand'
import { isContinueWorkCommand } from '../../../lib/teamHub/commander/operating/vocabulary'
import type { CommanderSelection } from '../../../lib/teamHub/commander/routeLabel'
import { afterOtherWords, stoppedTask, waitingTasks } from '../../../lib/teamHub/commander/supervisor/record'
import { cleanMemberOwner } from '../../../lib/teamHub/model/shared/text'
import type { Project, TaskProjectionTask } from '../../../types'
import { stopChatsOf } from '../../chat/stopChats'
import { perWindow } from '../../frame/workbench/perWindow'
import { useWorkbench } from '../../frame/workbench/useWorkbench'
import { toolErrorText } from '../../ui/plainErrorText'
import { windowStorage } from '../../windowStorage'
import { teamPanelOf } from '../state/teamPanel'
import { type Asker, type ChildWork, type ChildWorkerNeeds, createChildWorkers } from './childWorker'
import { type CommanderLogNeeds, type CommanderProject, createCommanderLog } from './commanderLog'
import { controlFor } from './controls'
import { followGmRoute, mayBeGmRoute, putToSleep } from './gmRoutes'
import { askCommanderInline, type InlineAnswerNeeds } from './inlineAnswer'
import { createOpenLines, type OpenLinesNeeds } from './openLines'
import { engineForWork } from './workEngine'

const ownerOf = ({ claimed_by }: TaskProjectionTask) => cleanMemberOwner(claimed_by) || DEFAULT_OWNER

const CUT_OFF = 'This was cut off before I could answer, because its window was closed or reloaded:'

export interface CommanderNeeds
  extends Pick<ChildWorkerNeeds, 'chats' | 'panel' | 'stopChats'>,
    Pick<InlineAnswerNeeds, 'engines'>,
    Pick<CommanderLogNeeds, 'storage' | 'otherWindows'>,
    OpenLinesNeeds {
  bridge: Bridge
  followGmRoute(projectId: string, text: string): Promise<string | undefined>
}

export const commanderOf = perWindow(workbench => {
  const { bridge, chats, engines } = workbench
  const commander = createCommander({
    bridge,
    chats,
    engines,
    panel: teamPanelOf(workbench),
    stopChats: stopChatsOf(workbench),
    storage: windowStorage,
    otherWindows: new BroadcastChannel('tarquen:team-commander'),
    locks: navigator.locks,
    followGmRoute: (projectId, text) =>
      (mayBeGmRoute(text) ? followGmRoute : putToSleep)(workbench, projectId, text),
  })
  window.addEventListener('storage', commander.log.onStorage)
  return commander
})

export function useCommanderSupervisor({ id = '', path }: Partial<Pick<Project, 'id' | 'path'>> = {}) {
  const { log, catchUp } = commanderOf(useWorkbench())
  useEffect(() => void catchUp({ id, path }), [catchUp, id, path])
  return useStore(log.state, ({ supervisors }) => supervisors[id])
}

export function createCommander({
  bridge,
  chats,
  engines,
  panel,
  stopChats,
  storage,
  otherWindows,
  locks,
  followGmRoute,
}: CommanderNeeds) {
  const log = createCommanderLog({ bridge, storage, otherWindows })
  const workers = createChildWorkers({ bridge, chats, panel, log, stopChats })
  const controlNeeds = { bridge, log, workers }
  const openLines = createOpenLines({ locks })
  /** How many lines of each project still wait for their answer. */
  const unanswered = createStore<Record<string, number>>(() => ({}))
  const count = (id: string, by: number) => unanswered.setState(known => ({ [id]: (known[id] ?? 0) + by }))
  /** Each line has to see the task that the last one made. */
  const inTurn = createKeyedQueue()
  /** The engine takes one line of talk at a time, as each answer builds on the last. */
  const talkInTurn = createKeyedQueue()

  /** Reports what happened without this page. */
  async function catchUp(project: Pick<Project, 'id' | 'path'>): Promise<void> {
    for (const cutOff of await openLines.takeCutOff(project.id))
      log.add(project.id, 'assistant', `${CUT_OFF}\n\n> ${cutOff.text.replaceAll('\n', '\n> ')}`, { cutOff })
    await log.loadSupervisor(project)
    await workers.reportLost(project)
  }

  /** Never rejects: the chat tells how the line went. */
  async function send(
    typed: string,
    project: CommanderProject,
    selection: CommanderSelection = {},
    asker: Asker = {},
  ): Promise<void> {
    const text = typed.trim()
    if (!text) return
    log.add(project.id, 'user', text)
    count(project.id, 1)
    try {
      await openLines.keepUntil(project.id, { text, selection }, async () => {
        await catchUp(project)
        const reply =
          (await controlFor(text, project, controlNeeds)?.()) ||
          (await followGmRoute(project.id, text)) ||
          (await operate(text, project, selection, asker))
        if (reply) log.add(project.id, 'assistant', reply)
      })
    } catch (error) {
      tellFailure(project, error)
    } finally {
      count(project.id, -1)
      // A pass of the loop changes tasks too.
      void panel.reloadTaskProjection(project.id)
    }
  }

  const tellFailure = ({ id }: CommanderProject, error: unknown) =>
    log.add(id, 'assistant', toolErrorText(error, 'Could not carry that out.'), { kind: 'commander_error' })

  /** Replaces the note that it was cut off. */
  async function sendAgain(note: CommanderMessage, project: CommanderProject): Promise<void> {
    const { cutOff } = note.meta ?? {}
    log.drop(project.id, note)
    if (cutOff) await send(cutOff.text, project, cutOff.selection)
  }

  /** Lines that don't look like work go to an engine, which knows better. Started work reports by itself. */
  async function operate(
    text: string,
    project: CommanderProject,
    selection: CommanderSelection,
    asker: Asker,
  ) {
    const saidBefore = log.messagesOf(project.id).slice(0, -1)
    const talk = await startWork(text, project, selection, asker)
    if (talk?.mode !== 'answer') return talk?.assistant
    const answer = await talkInTurn(project.id, () =>
      askCommanderInline({ bridge, engines, log }, text, talk.triage, project),
    )
    if (answer) return answer
    await startWork(text, project, selection, asker, saidBefore)
  }

  /** Answers lines that are only talk. */
  const startWork = (
    text: string,
    project: CommanderProject,
    selection: CommanderSelection,
    asker: Asker,
    saidBefore?: CommanderMessage[],
  ) =>
    inTurn(project.id, async () => {
      const engine = await engineForWork(engines)
      const read = project.path ? await bridge.readTaskProjection(project.path) : undefined
      const existingTasks = read?.projection?.tasks ?? []
      const stopped = isContinueWorkCommand(text) && stoppedTask(log.supervisorOf(project.id), existingTasks)
      const waiting = !stopped && waitingWork(project.id, existingTasks)
      if (waiting && !saidBefore && isAnswer(text, project, existingTasks)) {
        const before = log.messagesOf(project.id).slice(0, -1)
        const order = () => startWork(text, project, selection, asker, before)
        const line = { text, selection }
        return void (await answerWorker({ ...waiting, ...engine }, line, project, asker, order))
      }
      const owner = stopped ? ownerOf(stopped) : undefined
      const context = { ...selection, ...engine, owner, projectId: project.id, projectPath: project.path }
      const tasks = stopped ? [stopped] : existingTasks
      const request = { text, context, bridge, existingTasks: tasks, source: asker.origin, saidBefore }
      const result = await runOperatingCommand(request)
      if (result.mode !== 'delegate') return result
      await workers.start(project, result, text, asker)
    })

  /** The worker knows best whether the words answer its question. If not, it waits on, and they become an `order`. */
  async function answerWorker(
    waiting: Omit<ChildWork, 'prompt'>,
    line: CommanderLine,
    project: CommanderProject,
    asker: Asker,
    order: () => Promise<unknown>,
  ): Promise<void> {
    const known = () => log.supervisorOf(project.id)
    const asked = known()?.children.find(({ taskRef }) => taskRef === waiting.taskRef)
    const { text } = line
    let decide = () => {}
    const isDecided = new Promise<void>(resolve => {
      decide = resolve
    })
    async function onOrder(): Promise<void> {
      if (asked) await log.changeSupervisor(project, afterOtherWords(known(), asked))
      await order().catch(error => tellFailure(project, error))
      void panel.reloadTaskProjection(project.id)
      decide()
    }
    function onResult(answer: string): void {
      decide()
      asker.onResult?.(answer)
    }
    const work = { ...waiting, prompt: buildAnswerPrompt(text) }
    await workers.start(project, work, text, { ...asker, onOrder, onResult })
    // The line may be an order, which a reload would lose before the worker has decided.
    if (hearerOf(text, { isWorkerWaiting: false }) === 'task')
      void openLines.keepUntil(project.id, line, () => isDecided)
  }

  /** Tasks whose worker has asked something. If one runs again, it got its answer in its own chat. */
  const waitingIn = (projectId: string, tasks: readonly TaskProjectionTask[]) =>
    waitingTasks(log.supervisorOf(projectId), tasks).filter(
      ({ id }) => !chats.state.getState().runningThreads.has(taskThreadId(projectId, id)),
    )

  /** The last such task, as work. */
  function waitingWork(
    projectId: string,
    tasks: readonly TaskProjectionTask[],
  ): Omit<ChildWork, 'prompt' | 'targetBackend'> | undefined {
    const task = waitingIn(projectId, tasks).at(-1)
    return (
      task && {
        taskId: task.id,
        taskRef: taskDisplayRef(task),
        threadId: taskThreadId(projectId, task.id),
        taskTitle: task.title,
        owner: ownerOf(task),
      }
    )
  }

  /** True if it answers a worker. It may read like the verdict on another task, such as "approved". */
  const isAnswer = (text: string, { id }: CommanderProject, tasks: readonly TaskProjectionTask[] = []) =>
    waitingIn(id, tasks).length > 0 && hearerOf(text, { isWorkerWaiting: true }) === 'worker'

  /** Lines for the Commander, whatever else is selected. */
  const isControl = (text: string, project: CommanderProject) =>
    Boolean(controlFor(text, project, controlNeeds)) || mayBeGmRoute(text)

  return { log, unanswered, send, sendAgain, isAnswer, isControl, catchUp }
}
