import { useMemo } from 'react'
import { useStore } from 'zustand'
import { buildChatActivity } from '../../chat/activity/chatActivity'
import { useChatState } from '../../chat/model'
import { tasksStartedThisSession } from '../../chat/thread/stoppedTasks'
import { engineDisplayLabel } from '../../engines'
import { useWorkbench } from '../../frame'
import type { RosterRow } from '../roster/rosterRows'
import { recentWorkOf } from './recentWork'

/** What the builders of work rows need to know of one project. */
export function useWorkFacts(projectId: string, members: readonly RosterRow[]) {
  const workbench = useWorkbench()
  const chats = useChatState(state => state)
  const { ended, seen } = useStore(recentWorkOf(workbench).state)
  return useMemo(() => {
    const live = buildChatActivity({
      ...chats,
      projects: workbench.projects.state.getState().list ?? [],
      activeProjectId: projectId,
      backend: workbench.engines.state.getState().defaults.backend,
      recentActivity: [],
      engineLabel: engineDisplayLabel,
    }).filter(row => row.projectId === projectId && row.status === 'running')
    const recent = ended.flatMap(entry => {
      const thread = chats.threadsByProject[projectId]?.find(({ id }) => id === entry.threadId)
      if (!thread || chats.runningThreads.has(thread.id)) return []
      return { ...entry, threadTitle: thread.title, nuvroContext: thread.nuvroContext }
    })
    const rooms = members.map(({ deskId }) => ({ messages: chats.messagesByThread[deskId] ?? [] }))
    return {
      members,
      seen,
      rooms,
      live,
      feed: [...live, ...recent],
      running: chats.runningThreads,
      startedThisSession: tasksStartedThisSession(rooms.flatMap(({ messages }) => messages)),
    }
  }, [workbench, projectId, members, chats, ended, seen])
}
