/** What the file checks ask of other areas. `src/assembly/slots.ts` says who answers. */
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
