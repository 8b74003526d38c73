/** Work on a task begins here, whoever asked for it: as a turn in the task's own chat, which knows its task and its worker. */
import { taskThreadTitle } from '../../lib/tasks/taskDisplay'
import { mergeTeamHubLinkedTasks } from '../../lib/teamHub/linkedTasks/ledger'
import type { LinkedTaskState } from '../../types'
import type { Chats, EngineChoice, SendOptions } from '../chat/model'

export interface TaskTurn {
  projectId: string
  projectPath: string
  threadId: string
  task: LinkedTaskState
  /** By default the product's own assistant works. */
  teamMember?: string
  /** By default the chat keeps its engine. */
  engine?: EngineChoice
  /** What the chat shows. */
  words: string
  /** What the engine reads in place of the words. */
  prompt?: string
}

/** Settles once the engine has the turn, long before its end. Rejects when it never gets it. */
export async function startTaskTurn(
  chats: Pick<Chats, 'state' | 'ensureThread' | 'send'>,
  { projectId, projectPath, threadId, task, teamMember, engine, words, prompt }: TaskTurn,
  options: SendOptions = {},
): Promise<'found' | 'made'> {
  const context = teamMember ? { teamMember } : {}
  const chat = await chats.ensureThread(projectId, threadId, {
    title: taskThreadTitle(task),
    context,
    engine,
  })
  if (!chat) throw new Error("The task's chat could not be read.")
  chats.state.setState(({ contextByThread }) => {
    const known = contextByThread[threadId]
    // A chat opened on the board doesn't know yet which room waits for news.
    const linkedTasks = mergeTeamHubLinkedTasks(known?.linkedTasks, task)
    return { contextByThread: { ...contextByThread, [threadId]: { ...known, ...context, linkedTasks } } }
  })
  await new Promise<unknown>((begun, reject) => {
    const turn: SendOptions = {
      origin: 'task',
      taskContext: { projectPath, taskId: task.taskId },
      modelText: prompt,
      ...options,
      onBackgroundStart(started) {
        options.onBackgroundStart?.(started)
        begun(started)
      },
    }
    chats.send(words, [], projectId, threadId, turn).then(begun, reject)
  })
  return chat
}
