/** Which chats each window shows: one in its main pane and, when it is split, one beside it. */
export type Pane = 'split' | undefined

export type ShownChats = ReturnType<typeof createShownChats>

export function createShownChats() {
  const shown = new Map<number, Map<Pane, string>>()
  const watchers: ((threadId: string) => void)[] = []

  const chatsOf = (windowId: number) => [...(shown.get(windowId)?.values() ?? [])]

  function tell(threadIds: (string | undefined)[]): void {
    for (const threadId of threadIds) if (threadId) for (const watcher of watchers) watcher(threadId)
  }

  return {
    show(windowId: number, threadId: string, pane?: Pane): void {
      if (!threadId) return
      const before = shown.get(windowId)
      shown.set(windowId, new Map(before).set(pane, threadId))
      tell([before?.get(pane), threadId])
    },

    /** The pane may show another chat by now. */
    leave(windowId: number, threadId: string, pane?: Pane): void {
      const panes = shown.get(windowId)
      if (panes?.get(pane) !== threadId) return
      panes.delete(pane)
      tell([threadId])
    },

    has: (windowId: number, threadId: string): boolean => chatsOf(windowId).includes(threadId),

    isShown: (threadId: string): boolean => [...shown.keys()].some(id => chatsOf(id).includes(threadId)),

    /** Hears of every chat that a window has begun or ceased to show. */
    watch: (watcher: (threadId: string) => void): void => void watchers.push(watcher),

    close(windowId: number): void {
      const left = chatsOf(windowId)
      shown.delete(windowId)
      tell(left)
    },
  }
}
