/**
 * Stops a turn, whoever asks for it and whichever lane serves it. The end is on record, and the chat the window's again,
 * before any engine has noticed.
 */

import type { RequestRegistry } from '../application/requests/requestRegistry'
import { ignoreFailure } from '../base/async/outcomes'
import { type AbortSource, normalizeAbortSource } from './abortSources'
import { type EngineLane, STOP_ORDER } from './lane'
import type { TurnTracker } from './turnTracker'

export interface AbortNeeds {
  requests: Pick<RequestRegistry, 'abortedRequests' | 'endActiveRequest'>
  turns: Pick<TurnTracker, 'markTurnEnd'>
  /** Read at each call: late areas add lanes. */
  lanes: readonly Pick<EngineLane, 'name' | 'stop'>[]
}

/** Safe before the turn has begun, and twice. */
export type AbortChatRequest = (requestId: string, source?: unknown) => void

export function createAbortChatRequest({ requests, turns, lanes }: AbortNeeds): AbortChatRequest {
  const steps = STOP_ORDER.map((name): ((requestId: string, source: AbortSource) => unknown) => {
    if (name === 'handle') return requests.endActiveRequest
    return (requestId, source) => lanes.find(lane => lane.name === name)?.stop?.(requestId, source)
  })

  return (requestId, source) => {
    const abortSource = normalizeAbortSource(source)
    // A lane that is still starting finds this mark and ends what it starts.
    requests.abortedRequests.add(requestId)
    turns.markTurnEnd(requestId, { aborted: true, abortSource })
    for (const stop of steps) ignoreFailure(() => stop(requestId, abortSource))
  }
}
