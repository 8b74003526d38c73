import { useEffect } from 'react'
import { usePlace, useWorkbench } from './workbench/useWorkbench'

/** Other windows add projects and chats too, and people sign in there. Whoever comes back to this one finds it. */
export function useFreshLists(): void {
  const { account, projects, chats } = useWorkbench()
  const projectId = usePlace(place => place.projectId)
  useEffect(() => {
    // What is shown stays when a list can't be read at this moment.
    const read = (id: string) => void chats.loadThreads(id).catch(() => {})
    const refresh = () => {
      void projects.load()
      account.load().catch(() => {})
      for (const id of Object.keys(chats.state.getState().threadsByProject)) read(id)
    }
    if (projectId) read(projectId)
    window.addEventListener('focus', refresh)
    return () => window.removeEventListener('focus', refresh)
  }, [account, projects, chats, projectId])
}
