import { useEffect } from 'react'
import { useChatState } from '../chat/model'
import { useActiveProject, usePlace } from './workbench/useWorkbench'

/** Tells the main process what this window shows, and calls the window after it. */
export function useWindowContext(): void {
  const view = usePlace(place => place.mainView)
  const threadId = usePlace(place => place.threadId)
  const project = useActiveProject()
  const chatTitle = useChatTitle()
  const projectId = project?.id ?? ''
  const title = [chatTitle, project?.name, 'Nuvro'].filter(Boolean).join(' - ')

  useEffect(() => {
    // Before there is a project the window keeps the name of the folder that it was started in.
    if (!projectId) return
    document.title = title
    const context = { projectId, threadId, title, chatScreen: view === 'chat', view, dock: null }
    // It is for the next start and for the log; nobody here waits for it.
    window.tarquen?.setWindowContext(context).catch(() => {})
  }, [projectId, threadId, title, view])
}

/** Empty for a chat that has no message yet. */
export function useChatTitle(): string {
  const projectId = usePlace(place => place.projectId)
  const threadId = usePlace(place => place.threadId)
  return useChatState(
    ({ threadsByProject }) => threadsByProject[projectId]?.find(({ id }) => id === threadId)?.title ?? '',
  )
}
