/** What projects ask of other areas. `src/assembly/slots.ts` says who answers. */
import type { Project, Result } from '../../types'
import type { RunningThing } from '../application/requests/runningWork'

export interface ProjectsNeighbours {
  cloudFolders: {
    /** Looks again which projects are kept in step with a cloud computer. */
    refresh(): Promise<unknown>
  }
  feed: {
    /** Gives a new project its team and its first cards, while the person watches. */
    setupNew(projectPath: string): Promise<unknown>
  }
  tasks: {
    /** Folders below which a project's tasks may be read before it is in the list. */
    taskDiscoveryRoots(): string[]
  }
  folderSearch: {
    /** The path when it was offered to the person since the start, else null. */
    suggested(path: string): string | null
    /** Whether the folder is never to be offered. */
    shouldSkipPath(path: string, home: string): boolean
  }
  members: {
    ensureMemberTickWatchesForProject(projectPath: string): Promise<unknown>
  }
  runningWork: {
    /** What is at work in the project or would begin there by itself, each with its end. */
    of(project: Project): Promise<RunningThing[]>
  }
  notifications: {
    /** The project has left the list: none of its chats waits for the person any more. */
    forgetProject(projectId: string): void
  }
  google: {
    /** Makes the project the one for which a page uses Google, once the person's right to it is verified. */
    bind(pageId: number, projectId: string): Promise<GoogleBinding>
  }
}

/** `session` is the sign-in that was verified. */
export type GoogleBinding = Result<{ projectId?: string; businessId?: string; session?: unknown }>
