/** Which chats each window shows: one in its main pane and, when it is split, one beside it. */
export type Pane = 'split' | undefined

export type ShownChats = ReturnType<typeof createShownChats>

export function createShownChats() {
  const shown = new Map<number, Map<Pane, string>>()
  /** Windows on another screen, such as the feed. They keep the chat of their main pane, but nobody sees it. */
  const offScreen = new Set<number>()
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

    screen(windowId: number, isChatScreen: boolean): void {
      if (!isChatScreen) offScreen.add(windowId)
      else if (offScreen.delete(windowId)) tell(chatsOf(windowId))
    },

    /** The chats that somebody who looks at the window sees. */
    visibleIn: (windowId: number): string[] =>
      [...(shown.get(windowId) ?? [])].flatMap(([pane, threadId]) =>
        pane === 'split' || !offScreen.has(windowId) ? threadId : [],
      ),

    has: (windowId: number, threadId: string): boolean => chatsOf(windowId).includes(threadId),

    isShown: (threadId: string): boolean => [...shown.keys()].some(id => chatsOf(id).includes(threadId)),

    /** Hears of every chat that a window has begun or ceased to show. */
    watch: (watcher: (threadId: string) => void): void => void watchers.push(watcher),

    close(windowId: number): void {
      const left = chatsOf(windowId)
      shown.delete(windowId)
      offScreen.delete(windowId)
      tell(left)
    },
  }
}
