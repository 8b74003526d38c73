export interface TalkScopeNeeds<Event> {
  current(): Promise<boolean>
  send(event: Event): void
  /** Aborted by whoever cancels the talk, and from here once it is no longer current. */
  run: AbortController
}

/** Delivers a talk's events in order, each only after the window has proved to be still in its project. */
export function createWorldTalkScope<Event>({ current, send, run }: TalkScopeNeeds<Event>) {
  let deliveries = Promise.resolve()

  async function check(): Promise<boolean> {
    if (!run.signal.aborted && !(await current().catch(() => false))) run.abort()
    return !run.signal.aborted
  }

  return {
    emit(event: Event): void {
      deliveries = deliveries
        .then(async () => {
          if (await check()) send(event)
        })
        .catch(() => run.abort())
    },

    /** Whether the talk may go on, once all that was said has been delivered. */
    ready: (): Promise<boolean> => deliveries.then(check),
  }
}
