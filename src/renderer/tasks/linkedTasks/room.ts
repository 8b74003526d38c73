/** A member's room as its tasks see it: a chat that keeps a ledger of them. */
import type { Bridge } from '../../../../bridge/page'
import { extractTeamHubLinkedTasksFromMessages } from '../../../lib/teamHub/linkedTasks/fromMessages'
import { mergeTeamHubLinkedTasks, refreshTeamHubLinkedTasks } from '../../../lib/teamHub/linkedTasks/ledger'
import type { LinkedTaskState, Project } from '../../../types'
import type { Chats } from '../../chat/model'

export interface RoomNeeds {
  bridge: Bridge
  chats: Chats
  projects: { find(projectId: string): Pick<Project, 'path'> | undefined }
}

export type Room = NonNullable<ReturnType<typeof roomOf>>

/** Undefined unless it is a member's chat, in a project with a folder. */
export function roomOf({ bridge, chats, projects }: RoomNeeds, projectId: string, threadId: string) {
  const known = chats.state.getState
  const member = known().contextByThread[threadId]?.teamMember
  const projectPath = projects.find(projectId)?.path
  if (!member || !projectPath) return undefined

  const ledger = () => known().contextByThread[threadId]?.linkedTasks ?? []
  const summary = () => known().threadsByProject[projectId]?.find(({ id }) => id === threadId)

  /** One message at a time, to date its tasks: a full ledger keeps the newest. */
  function mentionedTasks(): LinkedTaskState[] {
    const source = {
      owner: member,
      sourceThreadId: threadId,
      sourceTitle: summary()?.title || `Working with ${member}`,
    }
    return (known().messagesByThread[threadId] ?? []).flatMap(message =>
      extractTeamHubLinkedTasksFromMessages([message], {
        ...source,
        createdAt: +new Date(message.createdAt),
      }),
    )
  }

  /**
   * Takes in tasks from the messages and their state from the project. Saves any news, unless another window works in
   * the room: it does the same after its next turn.
   */
  const refreshLedger = async (): Promise<LinkedTaskState[]> => {
    const mentioned = mentionedTasks()
    if (mentioned.length + ledger().length === 0) return []
    // Without the project's tasks, the links stay as they are.
    const read = await bridge.readTaskProjection(projectPath).catch(() => undefined)
    // The ledger wins: an old "Task created" must not open a task that has ended since.
    const linkedTasks = refreshTeamHubLinkedTasks(
      mergeTeamHubLinkedTasks(mentioned, ledger()),
      read?.projection?.tasks,
    )
    const { contextByThread, windowStateByThread } = known()
    const context = contextByThread[threadId]
    const isOurs = context && windowStateByThread[threadId]?.editable !== false
    if (!isOurs || JSON.stringify(linkedTasks) === JSON.stringify(ledger())) return linkedTasks
    chats.state.setState({ contextByThread: { ...contextByThread, [threadId]: { ...context, linkedTasks } } })
    // A failed save reports itself.
    await chats.persistThread(projectId, threadId).catch(() => {})
    return linkedTasks
  }

  return { projectId, projectPath, threadId, member, ledger, refreshLedger }
}
