/** Where a window begins. */
import type { WindowTarget } from '../../../lib/windows/windowTarget'
import type { Project } from '../../../types'
import type { MainView } from '../mainView'
import { nowhere, type Place } from '../navigation/navigation'

export interface Opening {
  projects: readonly Project[]
  /** Where the window was before its page was loaded again. */
  before?: Place
  /** What the window was opened on. */
  target: WindowTarget | null
  /** The project in which the person worked last, in whichever window. */
  lastProjectId: string | null
  startView: MainView
}

export function openingPlace({ projects, before, target, lastProjectId, startView }: Opening): Place {
  const isThere = (projectId?: string | null) => projects.some(({ id }) => id === projectId)
  if (before && isThere(before.projectId)) return before
  const projectId = [target?.projectId, lastProjectId, projects[0]?.id].find(isThere) ?? ''
  // A removed project's chats are gone, too.
  const threadId = (isThere(target?.projectId ?? projectId) && target?.threadId) || ''
  return { ...nowhere, mainView: threadId ? 'chat' : startView, projectId, threadId }
}
