/** The three streamed requests. Each listens before it asks: the first piece can overtake the answer. */
import type { Bridge } from '../../../../bridge/page'
import { type Fields, numberOf, recordOf } from '../../../lib/base/json/fields'
import { isRecord } from '../../../lib/base/json/json'
import { normalizeSent } from '../../../lib/feed/view/read/answers'
import {
  type FeedAskEvent,
  type FeedPingEvent,
  type FeedTalkEvent,
  normalizeAskEvent,
  normalizePingEvent,
  normalizeTalkEvent,
} from '../../../lib/feed/view/read/events'
import { text } from '../../../lib/feed/view/read/rules'
import type { FeedPingReason, FeedSource } from '../../../types'
import { callFeed, UNAVAILABLE } from './callFeed'

export function createFeedStreams(source: FeedSource, bridge: Bridge) {
  const cancelTalk =
    ({ streamId, stopListening }: Listening) =>
    () => {
      stopListening()
      // The stream has ended, or the window is going.
      bridge.feedTalkCancel({ streamId }).catch(() => {})
    }

  /** A message that is sent twice under the same `key` is there once. */
  async function talk(
    cardId: string,
    { key, text, choose }: { key: string; text: string; choose?: string },
    onEvent: (event: FeedTalkEvent) => void,
  ) {
    const stream = listen(bridge.onFeedTalkEvent, normalizeTalkEvent, onEvent, ['done', 'error'])
    const asked = { source, cardId, text, key, ...(choose && { choose }) }
    const answer = ({ streaming, sent }: Fields) => ({
      streaming: streaming === true,
      sent: sent ? normalizeSent(sent) : null,
      cancel: streaming === true ? cancelTalk(stream) : () => {},
    })
    const result = await callFeed(
      () => bridge.feedTalkStream({ ...asked, streamId: stream.streamId }),
      data => (isRecord(data) ? answer(data) : null),
    )
    if (!result.ok || !result.data.streaming) stream.stopListening()
    return result
  }

  /** An `independent` member answers without reading the others' answers. */
  async function ask(
    cardId: string,
    member: string,
    words: string,
    onEvent: (event: FeedAskEvent) => void,
    { independent = false } = {},
  ) {
    if (source.kind !== 'local') return UNAVAILABLE
    const stream = listen(bridge.onFeedTalkEvent, normalizeAskEvent, onEvent, ['done', 'error'])
    const { streamId } = stream
    const result = await callFeed(
      () =>
        bridge.feedAskStream({
          source,
          cardId,
          member,
          text: words,
          streamId,
          ...(independent && { independent }),
        }),
      data => (recordOf(data).streaming === true ? { cancel: cancelTalk(stream) } : null),
    )
    if (!result.ok) stream.stopListening()
    return result
  }

  async function pingStream(
    reason: FeedPingReason,
    onEvent: (event: FeedPingEvent) => void,
    member?: string,
  ) {
    const asked = { source, reason, ...(member && { member }) }
    // One member's error leaves the others writing.
    const { streamId, stopListening } = listen(bridge.onFeedPingEvent, normalizePingEvent, onEvent, ['done'])
    /** Without `stop` the round goes on unheard, and its cards still land. */
    function cancel(stop = false): void {
      stopListening()
      bridge.feedPingCancel({ streamId, ...(stop && { stop }) }).catch(() => {})
    }
    const answer = (raw: Fields, usual: number) => ({
      streaming: raw.streaming === true,
      pinged: numberOf(raw.pinged) ?? usual,
      reason: text(raw.reason),
      cancel: raw.streaming === true ? cancel : () => {},
    })
    const result = await callFeed(
      () => bridge.feedPingStream({ ...asked, streamId }),
      data => (isRecord(data) ? answer(data, data.streaming === true ? 1 : 0) : null),
    )
    if (!result.ok || result.data.cancel !== cancel) stopListening()
    if (result.ok || !result.error.unavailable) return result
    return callFeed(
      () => bridge.feedPing(asked),
      data => answer(recordOf(data), 1),
    )
  }

  return { talk, ask, pingStream }
}

interface Listening {
  streamId: string
  stopListening(): void
}

function listen<Event extends { kind: string }>(
  subscribe: Bridge['onFeedTalkEvent'],
  read: (raw: Fields) => Event | null,
  onEvent: (event: Event) => void,
  lastKinds: string[],
): Listening {
  const streamId = crypto.randomUUID()
  const unsubscribe = subscribe(raw => {
    const event = raw.streamId === streamId && read(raw)
    if (!event) return
    onEvent(event)
    if (lastKinds.includes(event.kind)) unsubscribe()
  })
  return { streamId, stopListening: () => unsubscribe() }
}
