/** The output of all terminals comes on one channel, which is listened to only while a terminal is there. */
import type { Bridge } from '../../../bridge/page'

type Handler = Parameters<Bridge['onTerminalEvent']>[0]

/** Answers the function that removes the handler. */
export type RouteEvents = (id: string, handler: Handler) => () => void

export function createEventRouter(bridge: Pick<Bridge, 'onTerminalEvent'>): RouteEvents {
  const handlers = new Map<string, Handler>()
  let unsubscribe: (() => void) | undefined
  return (id, handler) => {
    if (handlers.size === 0) unsubscribe = bridge.onTerminalEvent(event => handlers.get(event.id)?.(event))
    handlers.set(id, handler)
    return () => {
      if (handlers.delete(id) && handlers.size === 0) unsubscribe?.()
    }
  }
}
