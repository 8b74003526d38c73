/** Opens a task's chat from the board, and beside it, so that a review's ticket outlives the visit. */
import type { StoreApi } from 'zustand/vanilla'
import type { Backend } from '../../../types'
import { deskThreadsOf } from '../../chat/desks'
import type { Workbench } from '../../frame'
import type { TaskBoardItem } from './boardState'
import { personsNotes } from './personsNotes'
import type { ExecutionPolicy } from './policy'
import { advancePrompt, buildTaskChatPrompt } from './prompts'

const STATUS_LABELS = {
  get_it_done: 'Getting it done',
  verify: 'Verifying the proof',
  advance: 'Shaping the task',
}
const DRIVER_ENGINES: Partial<Record<ExecutionPolicy['driver'], Backend>> = {
  Codex: 'codex',
  Claude: 'claude',
}

/** Resolves once the text is in the chat; the reply takes its time. */
export type SendToTaskChat = (
  item: TaskBoardItem,
  text: string,
  purpose: keyof typeof STATUS_LABELS,
  owner?: string,
) => Promise<void>

export function createTaskChats(workbench: Workbench, policy: StoreApi<ExecutionPolicy>) {
  const { chats, panels, projects } = workbench

  async function showChat({ project, task }: TaskBoardItem) {
    // Chats need a project of the list, and a folder with tasks may not be one.
    if (!projects.find(project.id))
      throw new Error(`Add ${project.name} to your projects to work on its tasks.`)
    const chat = await deskThreadsOf(workbench).ensureTaskThread(project.id, {
      taskId: task.id,
      taskTitle: task.title,
    })
    if (!chat) throw new Error('Could not open the task chat. Try again.')
    panels.showChatBeside(chat.projectId, chat.threadId)
    return chat
  }

  const sendToChat: SendToTaskChat = async (item, text, purpose, owner) => {
    const { projectId, threadId } = await showChat(item)
    const choices = policy.getState()
    const lastMessage = () => chats.state.getState().messagesByThread[threadId]?.at(-1)?.id
    const before = lastMessage()
    let stopWatching = () => {}
    const isInChat = new Promise<void>(resolve => {
      stopWatching = chats.state.subscribe(() => lastMessage() !== before && resolve())
    })
    const taskContext = { projectPath: item.project.path ?? '', taskId: item.task.id }
    const notes = await personsNotes(workbench.bridge, taskContext, item.task.messages)
    const turn = chats.send(text, [], projectId, threadId, {
      modelText:
        purpose === 'advance'
          ? advancePrompt(item, text, choices.automation)
          : buildTaskChatPrompt(item, text, choices, {
              owner,
              notes,
              isToBeDone: purpose === 'get_it_done',
            }),
      statusLabel: STATUS_LABELS[purpose],
      targetBackend: DRIVER_ENGINES[choices.driver],
      taskContext,
    })
    await Promise.race([isInChat, turn]).finally(stopWatching)
  }

  return { showChat, sendToChat }
}
