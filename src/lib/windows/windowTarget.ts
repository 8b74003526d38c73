/** What a new window opens on, as its page learns it from the window's start-up arguments. */
export interface WindowTarget {
  projectId?: string
  threadId?: string
  /** A plain new window that begins with a chat of its own. */
  fresh?: true
}

const LONGEST_ID = 200

/** An id as a page or a saved file gives it; anything that can't be one is empty. */
export const windowIdentifier = (value: unknown): string =>
  typeof value === 'string' && value.length <= LONGEST_ID ? value : ''

/** The argument that carries a window's target to its page; none when there is nothing to tell. */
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
