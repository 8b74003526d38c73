/** One project's feed, as a window asks it. */
import type { Bridge } from '../../../../bridge/page'
import { createSingleFlights } from '../../../lib/base/async/singleFlight'
import { recordOf } from '../../../lib/base/json/fields'
import {
  normalizeBulkResult,
  normalizeFeedAbilities,
  normalizeFeedEngines,
  normalizeFeedMembers,
  normalizeFeedPage,
  normalizeFeedSettings,
  normalizeFeedTheme,
} from '../../../lib/feed/view/read/answers'
import { normalizeFeedCard } from '../../../lib/feed/view/read/card'
import {
  normalizeFeedMessage,
  normalizeFeedNote,
  normalizeFeedReply,
} from '../../../lib/feed/view/read/comments'
import { each, text } from '../../../lib/feed/view/read/rules'
import type { FeedReply, FeedResult } from '../../../lib/feed/view/records'
import { savedTaskCheck } from '../../../lib/feed/view/words/checks'
import type { FeedChoice, FeedFilter, FeedReadingEvent, FeedSource, Project } from '../../../types'
import { callFeed } from './callFeed'
import { createFeedStreams } from './streams'

export type FeedClient = ReturnType<typeof createFeedClient>

export function feedSourceOf({ kind, path, businessId }: Partial<Project> = {}): FeedSource | null {
  if (kind === 'cloud') return businessId ? { kind, businessId } : null
  return path ? { kind: 'local', projectPath: path } : null
}

export const keyOfSource = (source: FeedSource): string =>
  source.kind === 'local' ? `local:${source.projectPath}` : `cloud:${source.businessId}`

export function createFeedClient(source: FeedSource, bridge: Bridge) {
  const key = keyOfSource(source)
  const shareReplies = createSingleFlights<FeedResult<{ replies: FeedReply[] }>>()

  return {
    key,
    isLocal: source.kind === 'local',
    ...createFeedStreams(source, bridge),

    list: (filter: FeedFilter, cursor: string | null = null) =>
      callFeed(() => bridge.feedCards({ source, filter, cursor }), normalizeFeedPage),
    opening: (warm: boolean) =>
      callFeed(() => bridge.feedOpening({ source, warm }), textIn('line')).then(dataOf),
    image: (ref: string) => callFeed(() => bridge.feedImage({ source, ref }), textIn('url')).then(dataOf),
    events: (events: FeedReadingEvent[]) =>
      callFeed(() => bridge.feedEvents({ source, events }), recordOf).then(({ ok }) => ok),

    decide: (cardId: string, choice: FeedChoice, key: string) =>
      callFeed(() => bridge.feedDecide({ source, cardId, choice, key }), cardAnswer),
    dismiss: (cardId: string, undo = false) =>
      callFeed(
        () => bridge.feedDismiss({ source, cardIds: [cardId], ...(undo && { undo }) }),
        data => normalizeBulkResult(data, undo),
      ),
    pass: (cardIds: string[], sessionId: string) =>
      callFeed(() => bridge.feedPass({ source, cardIds, sessionId }), recordOf),
    react: (cardId: string, emoji: string) =>
      callFeed(() => bridge.feedReact({ source, cardId, emoji }), cardAnswer),
    reply: (cardId: string, text: string) =>
      callFeed(() => bridge.feedReply({ source, cardId, text }), cardAnswer),
    discuss: (cardId: string, retry: boolean) =>
      callFeed(() => bridge.feedDiscuss({ source, cardId, retry }), cardAnswer),
    work: (cardId: string, replyId: string, retry: boolean) =>
      callFeed(() => bridge.feedWork({ source, cardId, replyId, retry }), cardAnswer),
    say: (text: string) => callFeed(() => bridge.feedSay({ source, text }), cardAnswer),
    clear: () => callFeed(() => bridge.feedClear({ source, confirmed: true }), recordOf),

    replies: (cardId: string) =>
      shareReplies(cardId, () =>
        callFeed(
          () => bridge.feedReplies({ source, cardId }),
          data => ({ replies: each(recordOf(data).replies, normalizeFeedReply) }),
        ),
      ),
    messages: (cardId: string) =>
      callFeed(
        () => bridge.feedMessages({ source, cardId }),
        data => each(recordOf(data).messages, normalizeFeedMessage),
      ),
    notes: () =>
      callFeed(
        () => bridge.feedNotes({ source }),
        data => each(recordOf(data).notes, normalizeFeedNote),
      ),
    forgetNote: (id: string) => callFeed(() => bridge.feedForgetNote({ source, id }), recordOf),

    theme: () => callFeed(() => bridge.feedTheme({ source }), normalizeFeedTheme),
    setTheme: (text: string) => callFeed(() => bridge.feedSetTheme({ source, text }), recordOf),
    abilities: () => callFeed(() => bridge.feedAbilities({ source }), normalizeFeedAbilities),
    engines: () => callFeed(() => bridge.feedEngines({ source }), normalizeFeedEngines),
    settings: () => callFeed(() => bridge.feedSettings({ source }), normalizeFeedSettings),
    setDefaultEngine: (engine: string, model?: string) =>
      callFeed(() => bridge.feedSetDefaultEngine({ source, engine, ...(model && { model }) }), recordOf),
    setEveryone: (on: boolean) => callFeed(() => bridge.feedSetEveryone({ source, on }), recordOf),
    members: () => callFeed(() => bridge.feedMembers({ source }), normalizeFeedMembers),
    setMember: (name: string, on: boolean) =>
      callFeed(() => bridge.feedSetMember({ source, name, on }), recordOf),
    start: (auto: boolean, goal?: string) =>
      callFeed(() => bridge.feedStart({ source, auto, ...(goal && { goal }) }), recordOf),
    setupStatus: () => callFeed(() => bridge.feedSetup({ source, status: true }), setupStatus),
    skipSetupQuestion: (cardId: string) =>
      callFeed(() => bridge.feedSetup({ source, skip: cardId }), recordOf),

    /** Null also when the task can't be read: the card has its own proof. */
    async taskCheck(taskId: string) {
      if (source.kind !== 'local') return null
      const answer = await bridge
        .readTaskDetail({ projectPath: source.projectPath, taskId })
        .catch(() => null)
      return savedTaskCheck(recordOf(answer).task, source.projectPath, taskId)
    },

    /** Answers whether changes will be told. A window has one watch, so a later call replaces it. */
    watch: () =>
      callFeed(() => bridge.feedWatch({ source }), recordOf).then(
        result => result.ok && result.data.watching === true,
      ),
    unwatch: () => void callFeed(() => bridge.feedUnwatch(), recordOf),
    onChanged: (listener: () => void) => bridge.onFeedChanged(changed => changed.key === key && listener()),
  }
}

const textIn = (field: string) => (data: unknown) => text(recordOf(data)[field])

const dataOf = <Data>(result: FeedResult<Data>) => (result.ok ? result.data : null)

function cardAnswer(data: unknown) {
  const raw = recordOf(data)
  return { card: normalizeFeedCard(raw.card), waiting: raw.waiting === true, note: text(raw.note) }
}

function setupStatus(data: unknown) {
  const { running, waiting } = recordOf(data)
  return { running: running === true, waiting: text(waiting) }
}
