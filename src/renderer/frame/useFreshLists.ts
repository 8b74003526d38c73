import { useEffect } from 'react'
import { usePlace, useWorkbench } from './workbench/useWorkbench'

/** Other windows add projects and chats too. Whoever comes back to this one finds them. */
export function useFreshLists(): void {
  const { projects, chats, tabs } = useWorkbench()
  const projectId = usePlace(place => place.projectId)
  useEffect(() => {
    // What is shown stays when a list can't be read at this moment.
    const read = (id: string) => void chats.loadThreads(id).catch(() => {})
    const refresh = () => {
      void projects.load().then(() => tabs.forget(tab => !projects.find(tab.projectId)))
      for (const id of Object.keys(chats.state.getState().threadsByProject)) read(id)
    }
    if (projectId) read(projectId)
    window.addEventListener('focus', refresh)
    return () => window.removeEventListener('focus', refresh)
  }, [projects, chats, tabs, projectId])
}
