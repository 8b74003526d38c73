import type {
  FeedChoice,
  FeedDecideAnswer,
  FeedFilter,
  FeedIpcResult,
  FeedOffers,
  FeedPageWire,
  FeedPingReason,
  FeedReadingEvent,
  FeedSource,
  FeedStreamEvent,
} from '../../src/types'
import { bareRequest, event, request } from '../kinds'

/** The project feed: cards from the members that the person answers. Every call names the feed that it is about. */
export const feed = {
  /** For a business computer, there is a line only after a `warm` call, which itself returns none. */
  feedOpening: aboutFeed<{ warm?: boolean }, { line: string | null }>(),
  feedCards: aboutFeed<{ filter?: FeedFilter; cursor?: string | null }, FeedPageWire>(),
  feedMore: aboutFeed<{ key?: string }>(),
  feedImage: aboutFeed<{ ref: string }, { url: string }>(),
  feedEvents: aboutFeed<{ events: FeedReadingEvent[] }, { accepted: number }>(),

  feedDecide: aboutFeed<Card & { choice: FeedChoice; key?: string }, FeedDecideAnswer>(),
  feedPass: aboutFeed<{ cardIds: string[]; sessionId?: string }>(),
  feedDismiss: aboutFeed<{ cardIds: string[]; undo?: boolean }>(),
  feedReact: aboutFeed<Card & { emoji: string }>(),
  feedReply: aboutFeed<Card & { text: string }>(),
  feedReplies: aboutFeed<Card>(),
  feedDiscuss: aboutFeed<Card & { retry?: boolean }>(),
  feedWork: aboutFeed<Card & { replyId: string; retry?: boolean }>(),

  feedMessages: aboutFeed<Card>(),
  feedSend: aboutFeed<Talk>(),
  feedSay: aboutFeed<{ text: string }>(),
  feedClear: aboutFeed<{ confirmed?: boolean }>(),
  feedNotes: aboutFeed(),
  feedForgetNote: aboutFeed<{ id: string | number }>(),

  feedTheme: aboutFeed(),
  feedSetTheme: aboutFeed<{ text: string }>(),
  feedSettings: aboutFeed(),
  feedSetDefaultEngine: aboutFeed<{ engine: string; model?: string }>(),
  feedSetEveryone: aboutFeed<{ on: boolean }>(),
  feedEngines: aboutFeed(),
  feedMembers: aboutFeed(),
  feedSetMember: aboutFeed<{ name: string; on: boolean }>(),
  feedAbilities: aboutFeed<object, FeedOffers>(),
  /** Runs the setup. With `status` it only reports its state, with `skip` it skips the question on that card. */
  feedSetup: aboutFeed<{ status?: boolean; skip?: string }>(),
  feedStart: aboutFeed<{ auto?: boolean; goal?: string }>(),
  feedPing: aboutFeed<Ping>(),

  // Streams: the pieces arrive as events with the request's `streamId`, even before its answer.
  feedTalkStream: aboutFeed<Stream & Talk, { streaming: boolean; sent?: unknown }>(),
  feedAskStream: aboutFeed<
    Stream & Card & { member: string; text?: string; independent?: boolean },
    { streaming: boolean }
  >(),
  feedTalkCancel: request<Stream, FeedIpcResult<{ cancelled: boolean }>>(),
  onFeedTalkEvent: event<FeedStreamEvent>(),
  feedPingStream: aboutFeed<
    Stream & Ping,
    { streaming: boolean; inFlight?: boolean; pinged?: unknown; reason?: unknown }
  >(),
  /** Without `stop`, the round continues, but the page gets no more events. */
  feedPingCancel: request<Stream & { stop?: boolean }, FeedIpcResult<{ cancelled: boolean }>>(),
  onFeedPingEvent: event<FeedStreamEvent>(),

  feedWatch: aboutFeed<object, { watching: boolean }>(),
  feedUnwatch: bareRequest<FeedIpcResult<{ watching: boolean }>>(),
  onFeedChanged: event<{ key: string }>(),
}

type Card = { cardId: string }
type Stream = { streamId: string }
type Talk = Card & { text?: string; choose?: string | number; key?: string }
type Ping = { reason?: FeedPingReason; member?: string }

function aboutFeed<Asked = object, Data = unknown>() {
  return request<{ source: FeedSource } & Asked, FeedIpcResult<Data>>()
}
