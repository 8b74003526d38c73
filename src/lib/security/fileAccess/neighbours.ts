/**
 * What the file checks ask other areas. An area that isn't there knows no projects, worktrees or documents, and nothing
 * is allowed on its account; the main entry replaces an entry of `noNeighbours` when its area exists.
 */
export interface FileAccessNeighbours {
  projects: {
    /** The project list, in its order. */
    readProjectsAsync(): Promise<{ path?: string }[]>
    /** The path of a registered project, or null. */
    safeProjectPathAsync(path: string): Promise<string | null>
  }
  members: {
    /** Whether the path lies in a worktree that a member of one of these projects has to itself. */
    isOwnedMemberWorktreePath(path: string, projectRoots: string[]): Promise<boolean>
  }
  docs: {
    isMarkdownPath(path: string): boolean
  }
}

export const noNeighbours: FileAccessNeighbours = {
  projects: { readProjectsAsync: async () => [], safeProjectPathAsync: async () => null },
  members: { isOwnedMemberWorktreePath: async () => false },
  docs: { isMarkdownPath: () => false },
}
