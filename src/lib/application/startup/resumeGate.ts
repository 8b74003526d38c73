/**
 * A team loop that was left on resumes at the next start. In a folder that the system protects, its first file access
 * raises the system's own question, which must not appear before the person has been told about it in a window.
 */

export interface LoopResume {
  projectPath: string
  /** `permission-moment.json` as it was read; nothing when that failed. */
  permissionMomentState: unknown
  /** The name of the protected folder that a path lies in. Looks at the path only. */
  protectedProjectFolderForPath: (path: string) => string | null
}

export function shouldDeferLoopResume({
  projectPath,
  permissionMomentState,
  protectedProjectFolderForPath,
}: LoopResume): { defer: boolean; folder: string | null } {
  const folder = protectedProjectFolderForPath(projectPath)
  return { defer: folder !== null && !permissionMomentSeen(permissionMomentState), folder }
}

/** The person has answered the window's question about file access, whichever way. */
export function permissionMomentSeen(state: unknown): boolean {
  const moment = (state as { fullDiskAccess?: { seen?: unknown; dismissed?: unknown } } | null)
    ?.fullDiskAccess
  return moment?.seen === true || moment?.dismissed === true
}
