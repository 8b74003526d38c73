/** The replies that are being written and the goals that are pursued, by the titles of their chats. */
import type { Project, ThreadSummary } from '../../types'
import type { RunningThing } from '../application/requests/runningWork'
import type { AbortChatRequest } from './abortChatRequest'
import type { WindowChatOwnership } from './ownership/windowChatOwnership'
import type { TurnTracker } from './turnTracker'

export interface RunningRepliesNeeds {
  turns: Pick<TurnTracker, 'turnStartByRequest'>
  ownership: Pick<WindowChatOwnership, 'state' | 'pursuits'>
  abortChatRequest: AbortChatRequest
  readProjects: () => Promise<Project[]>
  listThreads: (projectId: string) => Promise<ThreadSummary[]>
}

export function createRunningReplies(needs: RunningRepliesNeeds) {
  const { turns, ownership, abortChatRequest, readProjects, listThreads } = needs

  return async function runningReplies(project?: Project): Promise<RunningThing[]> {
    const replies = [...turns.turnStartByRequest.keys()].map(requestId => {
      const { threadId, ownerWindowId } = ownership.state(0, '', requestId)
      return { requestId, threadId, what: 'reply', pageId: ownerWindowId ?? undefined }
    })
    // Engines pursue goals even without a window.
    const goals = ownership.pursuits().map(pursuit => ({ ...pursuit, what: 'goal', pageId: undefined }))
    const running = [...replies, ...goals]
    if (running.length === 0) return []
    const projects = project ? [project] : await readProjects()
    const chats = (await Promise.all(projects.map(({ id }) => listThreads(id)))).flat()
    return running.flatMap(({ requestId, threadId, what, pageId }) => {
      const chat = chats.find(({ id }) => id === threadId)
      if (project && !chat) return []
      return {
        what: chat?.title ? `the ${what} in “${chat.title}”` : `a ${what}`,
        pageId,
        end: () => abortChatRequest(requestId, 'user'),
      }
    })
  }
}
