/** The feed's requests. Nothing runs before the sender, and then the source, have been checked. */
import type { MainBridge, RequestName } from '../../../bridge/main'
import { type Fields, recordOf } from '../../lib/base/json/fields'
import { DID_NOT_WORK, type FeedAnswer, failed, NO_PROJECT } from '../../lib/feed/answers'
import type { FeedService } from '../../lib/feed/feedService'
import type { Operation } from '../../lib/feed/operation'
import { type KeyedSource, normalizeSource } from '../../lib/feed/source'
import type { Listener } from '../../lib/feed/streams/listener'
import type { Page, PageMessage } from '../../lib/security/pages'

export interface FeedNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  feed: FeedService
}

type FeedRequest = Extract<RequestName, `feed${string}`>
type Answer = FeedAnswer<object>

export function feedFeature({ bridge, isTrustedSender, feed }: FeedNeeds): void {
  const operations = {
    feedOpening: feed.opening,
    feedCards: feed.cards,
    feedImage: feed.image,
    feedTheme: feed.theme,
    feedSetTheme: feed.setTheme,
    feedDecide: feed.decide,
    feedMessages: feed.messages,
    feedSend: feed.send,
    feedNotes: feed.notes,
    feedForgetNote: feed.forgetNote,
    feedMore: feed.more,
    feedPass: feed.pass,
    feedDismiss: feed.dismiss,
    feedReact: feed.react,
    feedReply: feed.reply,
    feedSay: feed.say,
    feedClear: feed.clear,
    feedDiscuss: feed.discuss,
    feedWork: feed.work,
    feedEvents: feed.events,
    feedSettings: feed.settings,
    feedSetDefaultEngine: feed.setDefaultEngine,
    feedSetEveryone: feed.setEveryone,
    feedEngines: feed.engines,
    feedMembers: feed.members,
    feedSetMember: feed.setMember,
    feedPing: feed.ping,
    feedStart: feed.start,
    feedSetup: feed.setup,
    feedAbilities: feed.abilities,
    feedReplies: feed.replies,
  } satisfies Partial<Record<FeedRequest, Operation>>
  for (const [name, operation] of Object.entries(operations)) aboutFeed(name as FeedRequest, operation)

  aboutFeed('feedTalkStream', (source, asked, page) =>
    feed.talkStream(source, asked, listener(page, 'onFeedTalkEvent')),
  )
  aboutFeed('feedAskStream', (source, asked, page) =>
    feed.askStream(source, asked, listener(page, 'onFeedTalkEvent')),
  )
  aboutFeed('feedPingStream', (source, asked, page) =>
    feed.pingStream(source, asked, listener(page, 'onFeedPingEvent')).catch(() => failed(0)),
  )
  aboutFeed('feedWatch', (source, _asked, page) =>
    feed.watch(page.id, source, () => bridge.push(page, 'onFeedChanged', { key: source.key })),
  )
  handle('feedTalkCancel', feed.cancelTalk)
  handle('feedPingCancel', feed.cancelPing)
  handle('feedUnwatch', (_asked, page) => feed.unwatch(page.id))

  function aboutFeed(
    name: FeedRequest,
    work: (source: KeyedSource, asked: Fields, page: Page) => Promise<Answer>,
  ) {
    handle(name, (asked, page) => {
      const source = normalizeSource(asked.source)
      return source ? work(source, asked, page).catch(() => DID_NOT_WORK) : NO_PROJECT
    })
  }

  function handle(name: FeedRequest, work: (asked: Fields, page: Page) => Answer | Promise<Answer>) {
    bridge.handle(name, (payload, message) =>
      isTrustedSender(message) ? work(recordOf(payload), message.sender) : failed(403, 'untrusted sender'),
    )
  }

  function listener(page: Page, event: 'onFeedTalkEvent' | 'onFeedPingEvent'): Listener {
    return { windowId: page.id, push: piece => bridge.push(page, event, piece) }
  }
}
