import { useEffect } from 'react'
import { viewLabel } from './launchers/offeredViews'
import { showsChat } from './mainView'
import { useChatTitle } from './tabs/tabNames'
import { useActiveProject, usePlace, useWorkbench } from './workbench/useWorkbench'

/** Tells the main process what this window shows, and calls the window after it. */
export function useWindowContext(): void {
  const { tellContext } = useWorkbench()
  const view = usePlace(place => place.mainView)
  const threadId = usePlace(place => place.threadId)
  const dock = usePlace(place => place.panels.at(-1) ?? null)
  const project = useActiveProject()
  const projectId = project?.id ?? ''
  const chatTitle = useChatTitle(projectId, threadId)
  const title = [showsChat(view) ? chatTitle : viewLabel(view), project?.name, 'Nuvro']
    .filter(Boolean)
    .join(' - ')

  useEffect(() => {
    // Before there is a project the window keeps the name of the folder that it was started in.
    if (!projectId) return
    document.title = title
    tellContext({ projectId, threadId, title, chatScreen: showsChat(view), view, dock })
  }, [tellContext, projectId, threadId, title, view, dock])
}
