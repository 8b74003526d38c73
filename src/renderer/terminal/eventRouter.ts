/** All terminals share one channel for their output, which is subscribed to only while there is a terminal. */
import type { Bridge } from '../../../bridge/page'

type Handler = Parameters<Bridge['onTerminalEvent']>[0]

/** Returns the function that removes the handler. */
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
