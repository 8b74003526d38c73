import type { FeedIpcResult, FeedSource } from '../../src/types'
import { bareRequest, event, request } from '../kinds'

/** The project feed: cards from the members, answered by the person. Every call names the feed that it is about. */
export const feed = {
  feedOpening: aboutFeed(),
  feedCards: aboutFeed(),
  feedMore: aboutFeed(),
  feedImage: request<{ source: FeedSource; ref: string }, FeedIpcResult<{ url: string }>>(),
  feedEvents: aboutFeed(),

  feedDecide: aboutFeed(),
  feedPass: aboutFeed(),
  feedDismiss: aboutFeed(),
  feedReact: aboutFeed(),
  feedReply: aboutFeed(),
  feedReplies: aboutFeed(),
  feedDiscuss: aboutFeed(),
  feedWork: aboutFeed(),

  feedMessages: aboutFeed(),
  feedSend: aboutFeed(),
  feedSay: aboutFeed(),
  feedClear: aboutFeed(),
  feedNotes: aboutFeed(),
  feedForgetNote: aboutFeed(),

  feedTheme: aboutFeed(),
  feedSetTheme: aboutFeed(),
  feedSettings: aboutFeed(),
  feedSetDefaultEngine: aboutFeed(),
  feedSetEveryone: aboutFeed(),
  feedEngines: aboutFeed(),
  feedMembers: aboutFeed(),
  feedSetMember: aboutFeed(),
  feedAbilities: aboutFeed(),
  feedSetup: aboutFeed(),
  feedStart: aboutFeed(),
  feedPing: aboutFeed(),

  // Streams: the pieces arrive as events of the `streamId` that the request names.
  feedTalkStream: aboutFeed(),
  feedAskStream: aboutFeed(),
  feedTalkCancel: request<{ streamId: string }, FeedIpcResult>(),
  onFeedTalkEvent: event<StreamPiece>(),
  feedPingStream: aboutFeed(),
  feedPingCancel: request<{ streamId: string; stop?: boolean }, FeedIpcResult>(),
  onFeedPingEvent: event<StreamPiece>(),

  feedWatch: aboutFeed(),
  feedUnwatch: bareRequest<FeedIpcResult>(),
  onFeedChanged: event<{ key?: string }>(),
}

type StreamPiece = { streamId?: string; kind?: string } & Record<string, unknown>

function aboutFeed() {
  return request<{ source: FeedSource } & Record<string, unknown>, FeedIpcResult>()
}
