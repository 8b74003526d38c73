/** Which chats each window shows: one in its main pane and, when it is split, one beside it. */
export type Pane = 'split' | undefined

export type ShownChats = ReturnType<typeof createShownChats>

export function createShownChats() {
  const shown = new Map<number, Map<Pane, string>>()

  return {
    show(windowId: number, threadId: string, pane?: Pane): void {
      if (threadId) shown.set(windowId, new Map(shown.get(windowId)).set(pane, threadId))
    },

    /** The pane may show another chat by now. */
    leave(windowId: number, threadId: string, pane?: Pane): void {
      const panes = shown.get(windowId)
      if (panes?.get(pane) === threadId) panes.delete(pane)
    },

    has: (windowId: number, threadId: string): boolean =>
      [...(shown.get(windowId)?.values() ?? [])].includes(threadId),

    close(windowId: number): void {
      shown.delete(windowId)
    },
  }
}
