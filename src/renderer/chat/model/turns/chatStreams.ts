/**
 * The way of a turn through the bridge. Whatever engine answers, a turn is a stream of events and one promise that
 * settles at its end. A person's stop always ends it: an engine that doesn't answer to the stop is left behind.
 */
import type { Bridge } from '../../../../../bridge/page'
import { STOPPED_BY_USER } from '../../../../lib/chat/sharedTexts'
import type { TarquenEvent } from '../../../../types'

const LANES = {
  streamChat: 'startChat',
  streamBusinessChat: 'startBusinessChat',
  streamNuvro2Chat: 'startNuvro2Chat',
  streamLocalChat: 'startLocalChat',
  streamCodexChat: 'startCodexChat',
  streamAcpChat: 'startAcpChat',
  streamCursorChat: 'startCursorChat',
  streamDevinChat: 'startDevinChat',
  streamGrokChat: 'startGrokChat',
  streamMuseChat: 'startMuseChat',
  streamHomeChat: 'startHomeChat',
  streamQvChat: 'startQvChat',
} as const

type Lanes = typeof LANES
type StartMember = Lanes[keyof Lanes]

export interface StreamCallbacks {
  onEvent: (event: TarquenEvent) => void
  /** Hears the turn's request id before anything is sent. What it throws calls the turn off. */
  onStart?: (requestId: string) => void
}

export type ChatStreams = {
  readonly [Name in keyof Lanes]: (
    turn: Omit<Parameters<Bridge[Lanes[Name]]>[0], 'requestId'> & StreamCallbacks,
  ) => Promise<void>
} & {
  /** The person stopped this turn: if the engine keeps silent, it ends here after the delay. */
  endStreamIfStuck(requestId: string, delayMs?: number): void
}

/** How long a stopped turn may go on. */
export const PATIENCE_MS = 4000

export function createChatStreams(bridge: Bridge): ChatStreams {
  /** The local stop of every turn that hasn't ended, by its request id. */
  const openStreams = new Map<string, () => void>()

  function runChatStream(member: StartMember, { onEvent, onStart, ...turn }: StreamCallbacks) {
    return new Promise<void>((resolve, reject) => {
      const start = bridge[member] as (turn: object) => void
      const requestId = newRequestId()

      const unsubscribe = bridge.onChatEvent(event => {
        if (event.requestId !== requestId || !openStreams.has(requestId)) return
        if (event.type === 'data' && event.data) onEvent(event.data)
        else if (event.type === 'end') close(resolve)
        else if (event.type === 'error') close(() => reject(new Error(event.error || 'stream error')))
      })
      function close(settle: () => void) {
        if (!openStreams.delete(requestId)) return
        unsubscribe()
        settle()
      }
      openStreams.set(requestId, () =>
        close(() => {
          onEvent({ type: 'result', result: STOPPED_BY_USER, duration_ms: 0 })
          resolve()
        }),
      )

      try {
        onStart?.(requestId)
        start({ ...turn, requestId })
      } catch (error) {
        close(() => reject(error))
      }
    })
  }

  const lanes = Object.entries(LANES).map(([name, member]) => [
    name,
    (turn: StreamCallbacks) => runChatStream(member, turn),
  ])
  return {
    ...Object.fromEntries(lanes),
    endStreamIfStuck(requestId, delayMs = PATIENCE_MS) {
      if (openStreams.has(requestId)) setTimeout(() => openStreams.get(requestId)?.(), delayMs)
    },
  }
}

const newRequestId = () => Math.random().toString(36).slice(2) + Date.now().toString(36)
