/**
 * Which turns run. Each has one start and one end in the log, whoever tells the end first: the engine, a stop, the
 * closing of its window or the quit.
 */

import type { LogTelemetry } from '../telemetry/logTelemetry'
import type { WindowChatOwnership } from './ownership/windowChatOwnership'
import { type TurnEnd, turnErrorClass } from './turnOutcome'

/** What a lane knows when its turn begins. All of it goes to the log, so nothing that the person wrote is in it. */
export interface TurnFacts {
  /** The lane's name. */
  backend: string
  threadId?: string
  messageLen?: number
  model?: string | null
  /** The cloud engine adds it when the turn goes to a stronger model. */
  escalation?: unknown
  [fact: string]: unknown
}

export interface TurnTrackerNeeds {
  ownership: Pick<WindowChatOwnership, 'finish' | 'notePursuit'>
  logTelemetry: LogTelemetry
  pruneActiveTracking: () => void
  now?: () => number
}

export type TurnTracker = ReturnType<typeof createTurnTracker>

export function createTurnTracker({
  ownership,
  logTelemetry,
  pruneActiveTracking,
  now = Date.now,
}: TurnTrackerNeeds) {
  const turnStartByRequest = new Map<string, TurnFacts & { startedAt: number }>()
  const cutOff = new Set<string>()

  /** Always frees the chat; logs only the first end of a started turn. */
  function markTurnEnd(requestId: string, end: TurnEnd = {}): void {
    ownership.finish(requestId)
    const turn = turnStartByRequest.get(requestId)
    if (!turn) return
    turnStartByRequest.delete(requestId)
    const { errorClass: _, ...facts } = end
    const errorClass = turnErrorClass(end)
    logTelemetry('turn_end', {
      requestId,
      durationMs: now() - turn.startedAt,
      backend: turn.backend,
      ...(turn.escalation !== undefined && { escalation: turn.escalation }),
      ...facts,
      ...(errorClass && { errorClass }),
    })
  }

  return {
    turnStartByRequest,

    markTurnStart(requestId: string, facts: TurnFacts): void {
      turnStartByRequest.set(requestId, { startedAt: now(), ...facts })
      pruneActiveTracking()
      logTelemetry('turn_start', { requestId, ...facts })
    },

    markTurnEnd,

    notePursuit: ownership.notePursuit,

    /** At the quit. */
    endAll(end: TurnEnd): void {
      for (const requestId of [...turnStartByRequest.keys()]) {
        cutOff.add(requestId)
        markTurnEnd(requestId, end)
      }
    },

    wasCutOff: (requestId = ''): boolean => cutOff.has(requestId),
  }
}
