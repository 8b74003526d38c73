/**
 * What a lane says to the window that started a turn. However many ways a turn can end at once (the engine answers, its
 * process ends, the person stops it), the window hears of the first one only.
 */
import type { ChatEventEnvelope, TarquenEvent } from '../../types'
import { hasText } from '../base/json/fields'
import type { Page } from '../security/pages'
import type { ChatTransport } from './chatTransport'
import { STOPPED_BY_USER } from './sharedTexts'
import { endedWithoutReason, TURN_NO_REASON_LINE, type TurnEnd } from './turnOutcome'
import type { TurnTracker } from './turnTracker'

/** A turn as its window names it. */
export interface TurnAddress {
  page: Page
  requestId: string
  threadId: string
}

export interface TurnReply extends TurnAddress {
  tell(event: TarquenEvent): void
  /** The engine is done. What it said last has been told; if it failed without saying so, the person hears that too. */
  end(outcome: TurnEnd): void
  /** The turn failed; the person reads `error`. */
  fail(error: string, facts?: TurnEnd): void
  /** The turn was stopped. */
  stopped(facts?: TurnEnd): void
}

/** For an engine that may write several messages in one turn: the window joins their text, and each is a paragraph. */
export function inParagraphs(reply: TurnReply): TurnReply {
  let hasSpoken = false
  return {
    ...reply,
    tell(event) {
      if (event.type === 'text_start' && hasSpoken)
        reply.tell({ type: 'text_delta', content: '\n\n', index: 0 })
      hasSpoken ||= event.type === 'text_delta'
      reply.tell(event)
    },
  }
}

/** For an engine whose notices only tell why the person waits, such as for the network: they go once it works on. */
export function untilItWorksOn(reply: TurnReply): TurnReply {
  let isWaiting = false
  return {
    ...reply,
    tell(event) {
      if (isWaiting && event.type) reply.tell({ status: '' })
      isWaiting = 'status' in event
      reply.tell(event)
    },
  }
}

/** For the person, while an engine tries again and again to reach its service. */
export const connectionNotice = (engine: string): string =>
  `${engine} has trouble reaching its service. Check your connection, or keep waiting.`

type EventOfTurn = ChatEventEnvelope & { type: 'data' | 'end' | 'error' }
type Unaddressed<Event> = Event extends unknown ? Omit<Event, 'requestId' | 'threadId'> : never

/** Keeps the window from taking the turn for answered. */
const UNEXPLAINED = {
  type: 'data',
  data: { type: 'result', result: TURN_NO_REASON_LINE, is_error: true },
} as const

export function createTurnReplies({
  markTurnEnd,
  sendChatEvent,
}: Pick<TurnTracker, 'markTurnEnd'> & Pick<ChatTransport, 'sendChatEvent'>) {
  /** `backend` is the lane's name in the log. */
  return function replyTo(address: TurnAddress, backend: string): TurnReply {
    const { page, requestId, threadId } = address
    let isOpen = true
    let hasToldFailure = false

    const send = (event: Unaddressed<EventOfTurn>) =>
      sendChatEvent(page, { requestId, threadId, ...event } as EventOfTurn, { backend })

    /** The end is on record, and the chat the window's again, before the window hears of it. */
    function close(outcome: TurnEnd, ...lastEvents: Unaddressed<EventOfTurn>[]): void {
      if (!isOpen) return
      isOpen = false
      markTurnEnd(requestId, outcome)
      lastEvents.forEach(send)
    }

    return {
      ...address,
      tell(data) {
        if (!isOpen) return
        if (data.type === 'result') hasToldFailure = data.is_error === true && hasText(data.result)
        send({ type: 'data', data })
      },
      end(outcome) {
        const isSilentFailure = endedWithoutReason(outcome) && !hasToldFailure
        close(outcome, ...(isSilentFailure ? [UNEXPLAINED] : []), { type: 'end' })
      },
      fail: (error, facts) => close({ ...facts, error }, { type: 'error', error }),
      stopped: facts =>
        close(
          { aborted: true, ...facts },
          { type: 'data', data: { type: 'result', result: STOPPED_BY_USER, duration_ms: 0 } },
          { type: 'end' },
        ),
    }
  }
}
