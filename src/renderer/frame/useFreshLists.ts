import { useEffect } from 'react'
import { usePlace, useWorkbench } from './workbench/useWorkbench'

/** Other windows add and remove projects and chats too. Whoever comes back to this one finds it so. */
export function useFreshLists(): void {
  const { chats, listActions } = useWorkbench()
  const projectId = usePlace(place => place.projectId)
  useEffect(() => {
    // What is shown stays when a list can't be read at this moment.
    const read = (id: string) => void chats.loadThreads(id).catch(() => {})
    const refresh = () => {
      void listActions.followProjects()
      for (const id of Object.keys(chats.state.getState().threadsByProject)) read(id)
    }
    if (projectId) read(projectId)
    window.addEventListener('focus', refresh)
    return () => window.removeEventListener('focus', refresh)
  }, [chats, listActions, projectId])
}
