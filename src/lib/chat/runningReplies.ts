/** The replies that are being written, by the titles of their chats. */
import type { Project, ThreadSummary } from '../../types'
import type { RunningThing } from '../application/requests/runningWork'
import type { AbortChatRequest } from './abortChatRequest'
import type { WindowChatOwnership } from './ownership/windowChatOwnership'
import type { TurnTracker } from './turnTracker'

export interface RunningRepliesNeeds {
  turns: Pick<TurnTracker, 'turnStartByRequest'>
  ownership: Pick<WindowChatOwnership, 'state'>
  abortChatRequest: AbortChatRequest
  readProjects: () => Promise<Project[]>
  listThreads: (projectId: string) => Promise<ThreadSummary[]>
}

export function createRunningReplies(needs: RunningRepliesNeeds) {
  const { turns, ownership, abortChatRequest, readProjects, listThreads } = needs

  return async function runningReplies(project?: Project): Promise<RunningThing[]> {
    const requests = [...turns.turnStartByRequest.keys()]
    if (requests.length === 0) return []
    const projects = project ? [project] : await readProjects()
    const chats = (await Promise.all(projects.map(({ id }) => listThreads(id)))).flat()
    return requests.flatMap(requestId => {
      const { threadId, ownerWindowId } = ownership.state(0, '', requestId)
      const chat = chats.find(({ id }) => id === threadId)
      if (project && !chat) return []
      return {
        what: chat?.title ? `the reply in “${chat.title}”` : 'a reply',
        pageId: ownerWindowId ?? undefined,
        end: () => abortChatRequest(requestId, 'user'),
      }
    })
  }
}
