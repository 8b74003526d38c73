/**
 * The one gate between window pages and the main process. It sits in the registration of handlers, so whoever
 * registers one in the ordinary way is guarded and timed without doing anything for it.
 */
import type { PageMessage } from './pages'
import type { StallAttribution } from './stallAttribution'

/** The result of a request that the person didn't allow. */
export const HUMAN_INTENT_REQUIRED = {
  ok: false,
  code: 'human_intent_required',
  error: 'Action canceled. Native confirmation is required.',
} as const

type Listener = (message: PageMessage, ...values: unknown[]) => unknown
type Register = (channel: string, listener: Listener) => unknown

export interface MessageEndpoint {
  /** Requests: the page waits for the answer. */
  handle: Register
  /** One-way messages. */
  on: Register
  addListener?: Register
  prependListener?: Register
  handleOnce?: Register
  once?: Register
  prependOnceListener?: Register
}

export interface IpcGuardNeeds {
  stalls: Pick<StallAttribution, 'measure'>
  isTrustedSender: (message: PageMessage) => boolean
  /** Whether the person allows this message; null for a channel that needs no answer of theirs. */
  authorize: (channel: string, message: PageMessage, payload: unknown) => Promise<boolean> | null
}

/** Guards everything that is registered from now on, so it comes before the first handler. */
export function instrumentIpcMain<Endpoint extends MessageEndpoint>(
  endpoint: Endpoint,
  { stalls, isTrustedSender, authorize }: IpcGuardNeeds,
): Endpoint {
  const guardedBy =
    (register: Register, isRequest: boolean): Register =>
    (channel, listener) =>
      register.call(endpoint, channel, guard(channel, listener, isRequest))

  function guard(channel: string, listener: Listener, isRequest: boolean): Listener {
    if (typeof listener !== 'function' || 'guarded' in listener) return listener

    const guarded = function (this: unknown, message: PageMessage, ...values: unknown[]): unknown {
      if (!isTrustedSender(message)) {
        if (isRequest) throw new Error('Untrusted window.')
        return
      }
      const run = () => stalls.measure(`ipc:${channel}`, listener, this, [message, ...values])
      const answer = authorize(channel, message, values[0])
      return answer ? runWhenAllowed(answer, message, values[0], run) : run()
    }
    // An event emitter lists and removes a listener by the function that its `listener` names.
    return Object.assign(guarded, { listener, guarded: true })

    async function runWhenAllowed(
      answer: Promise<boolean>,
      message: PageMessage,
      payload: unknown,
      run: () => unknown,
    ) {
      const allowed = await answer.catch(() => false)
      // The window may have closed or moved to another page while the question was open.
      if (allowed && isTrustedSender(message)) return run()
      if (!isRequest) tellChat(message, payload)
      return HUMAN_INTENT_REQUIRED
    }
  }

  endpoint.handle = guardedBy(endpoint.handle, true)
  endpoint.on = guardedBy(endpoint.on, false)
  endpoint.addListener = endpoint.on
  if (endpoint.prependListener) endpoint.prependListener = guardedBy(endpoint.prependListener, false)
  for (const name of ['handleOnce', 'once', 'prependOnceListener'] as const) {
    endpoint[name] = channel => {
      throw new Error(
        `Register "${channel}" with handle() or on(): ${name}() would bypass the request guard.`,
      )
    }
  }
  return endpoint
}

/** A one-way message has no answer, so its chat is told of the refusal. */
function tellChat({ sender }: PageMessage, payload: unknown): void {
  const { requestId, threadId } = (payload ?? {}) as { requestId?: unknown; threadId?: unknown }
  try {
    sender.send('tarquen:chat-event', {
      requestId,
      threadId,
      type: 'error',
      error: HUMAN_INTENT_REQUIRED.error,
    })
    sender.send('tarquen:chat-event', { requestId, threadId, type: 'end' })
  } catch {
    // The page has gone, and nobody is left to tell.
  }
}
