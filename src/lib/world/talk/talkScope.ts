export interface TalkScopeNeeds<Event> {
  current(): Promise<boolean>
  send(event: Event): void
  /** Aborted when the talk is cancelled, and here once it is no longer current. */
  run: AbortController
}

/** Delivers a talk's events in order, each only after checking that the window is still in its project. */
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

    /** Whether the talk may go on, once all events so far have been delivered. */
    ready: (): Promise<boolean> => deliveries.then(check),
  }
}
