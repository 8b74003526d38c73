/** What a new window opens, passed to its page in the window's start-up arguments. */
export interface WindowTarget {
  projectId?: string
  threadId?: string
  /** A plain new window that begins with a new chat. */
  fresh?: true
}

const LONGEST_ID = 200

/** An id from a page or a saved file; empty if it can't be one. */
export const windowIdentifier = (value: unknown): string =>
  typeof value === 'string' && value.length <= LONGEST_ID ? value : ''

/** The argument that passes a window's target to its page; empty without a target. */
export function windowTargetArgs(options: {
  projectId?: unknown
  threadId?: unknown
  fresh?: unknown
}): string[] {
  const projectId = windowIdentifier(options.projectId)
  const threadId = windowIdentifier(options.threadId)
  const target: WindowTarget = {
    ...(projectId && { projectId }),
    ...(threadId ? { threadId } : options.fresh === true && { fresh: true }),
  }
  if (Object.keys(target).length === 0) return []
  return [`--nuvro-window-target=${encodeURIComponent(JSON.stringify(target))}`]
}
