/**
 * The feed of a business computer whose backend keeps receipts of handed-off work: the posts of its team channel.
 * Nothing is kept here. A backend without receipts has the feed routes instead.
 */
import pMap from 'p-map'
import type { FeedFilter, FeedOffers } from '../../../types'
import { statusOfError } from '../../backend/apiCallTelemetry'
import type { ApiJson } from '../../backend/apiJson'
import { createSingleFlights } from '../../base/async/singleFlight'
import { HOUR_MS, isRecent, MINUTE_MS } from '../../base/durations'
import {
  type Fields,
  listOf,
  numberOf,
  recordOf,
  trimmedTextOf as text,
  timestampOf,
} from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { collapseSpaces, ellipsize } from '../../base/text/plainText'
import {
  answered,
  backendFailure,
  FEED_VERSION,
  type FeedAnswer,
  failed,
  NO_WORDS,
  NOT_READY,
  tooLong,
} from '../answers'
import { LONG_REPLY_MAX, REPLY_MAX } from '../inputs'
import type { CloudSource } from '../source'
import { type BackendRequest, createBackendCall, post, type SignIn } from './backendCall'
import { handoffsOf, handoffText, type PostCard, postCard } from './postCard'

const FEED_LIMIT = 50
const READS_AT_ONCE = 6
/** Who has lost the connection tries again once it is back. Later, the same words are new ones. */
const SECOND_TRY_MS = HOUR_MS
/** The steps of a hand-off. What they record shows on the card of their source post. */
const BOOKKEEPING = ['claim', 'assign', 'assignment', 'started', 'touch']

const ELEMENT_OFF: FeedOffers = {
  post: false,
  askAny: false,
  replies: false,
  startGoal: false,
  replyMax: REPLY_MAX,
  discuss: false,
  postMax: REPLY_MAX,
  work: false,
  independent: false,
  clear: false,
}
const ELEMENT_ON: FeedOffers = {
  ...ELEMENT_OFF,
  post: true,
  replies: true,
  work: true,
  replyMax: LONG_REPLY_MAX,
  postMax: LONG_REPLY_MAX,
}

const FILTERS: Record<FeedFilter, (card: PostCard) => boolean> = {
  all: () => true,
  needs_decision: ({ work }) => work.some(({ status }) => status === 'needs_you'),
  working: ({ work }) => work.some(({ status }) => status === 'working'),
  done: ({ kind, work }) => kind === 'result' || work.some(({ result_card_id }) => result_card_id),
}

export type CloudFeed = ReturnType<typeof createCloudFeed>

export function createCloudFeed(signIn: SignIn, apiJson: ApiJson) {
  /** The lists of a window are cut from one page. Reading that takes a request for each post. */
  const sharePage = createSingleFlights<PostCard[] | null>()
  /** A page that was begun before the person's own change doesn't have it. */
  let changes = 0
  const change =
    <Args extends unknown[], Answer>(work: (...args: Args) => Promise<Answer>) =>
    (...args: Args) =>
      work(...args).finally(() => changes++)

  /** When words were sent that got no answer. */
  const unanswered = new Map<string, number>()
  /** Posts and comments that got their answer. Who says the same again means it. */
  const confirmed = new Set<string>()
  /** Such words may have arrived, so a second try looks for them among `listed` first. */
  async function sendOnce(
    channel: Channel,
    route: string,
    body: { content: string; kind?: string },
    listed: () => Promise<Fields[]>,
  ): Promise<Fields> {
    const keyOf = (idOrContent: string) => JSON.stringify([channel.businessId, route, idOrContent])
    const key = keyOf(body.content)
    const lastTry = unanswered.get(key) ?? 0
    const { userId } = channel
    const isThere = (words: Fields) =>
      // A colleague may have said the same.
      [userId, `user:${userId}`].includes(text(words.member_id)) &&
      text(words.content) === body.content &&
      !confirmed.has(keyOf(idOf(words))) &&
      // The backend's clock may be slow.
      timestampOf(words.created_at) > lastTry - MINUTE_MS
    const arrived = isRecent(lastTry, SECOND_TRY_MS) && (await listed()).find(isThere)
    unanswered.set(key, Date.now())
    const sent = arrived || (await channel.call(route, post(body)))
    unanswered.delete(key)
    confirmed.add(keyOf(idOf(sent)))
    return sent
  }

  /** For one operation, as somebody else may sign in before its last call. */
  const openChannel = async ({ businessId }: CloudSource) => channelOf(await signIn(), apiJson, businessId)

  /** An operation on one business's channel, whose failed calls become its answer. */
  const operation =
    <Args extends unknown[], Answer>(work: (channel: Channel, ...args: Args) => Promise<Answer>) =>
    (source: CloudSource, ...args: Args) =>
      openChannel(source)
        .then(channel => work(channel, ...args))
        .catch(backendFailure)

  return {
    abilities: (source: CloudSource) =>
      openChannel(source)
        .then(channel => channel.list())
        .catch(() => null)
        .then(posts => answered(posts ? ELEMENT_ON : ELEMENT_OFF)),

    /** Null when this backend keeps no receipts. */
    cards: operation(async (channel, filter: FeedFilter, cursor: string) => {
      const cards = await sharePage(`${changes} ${channel.businessId} ${cursor}`, async () => {
        const posts = await channel.list()
        return posts && (cursor ? [] : readPage(channel, posts))
      })
      return cards && versioned({ cards: cards.filter(FILTERS[filter]), next_cursor: null })
    }),

    say: change(
      operation(async (channel, content: string) => {
        if (content.length > LONG_REPLY_MAX) return tooLong('post', LONG_REPLY_MAX)
        const posts = await channel.list()
        if (!posts) return NOT_READY
        const body = { content, kind: 'message' }
        const posted = await sendOnce(channel, '/channels/feed/posts', body, async () => posts)
        return versioned({ card: postCard(posted) })
      }),
    ),

    reply: change(
      operation(async (channel, cardId: string, content: string) => {
        if (!content) return NO_WORDS
        if (content.length > LONG_REPLY_MAX) return tooLong('comment', LONG_REPLY_MAX)
        const comments = () => channel.comments(cardId)
        await sendOnce(channel, `${postRoute(cardId)}/replies`, { content }, comments)
        // The comment is stored. To call that a failure would make the person send it again.
        return versioned({ card: await readCard(channel, cardId).catch(() => null) })
      }),
    ),

    replies: operation(async (channel, cardId: string) => {
      const card = await readCard(channel, cardId)
      return card ? versioned({ card, replies: card.replies, reply_count: card.reply_count }) : NOT_READY
    }),

    work: change(operation(handOff)),
  }
}

type Channel = ReturnType<typeof channelOf>

function channelOf(account: Awaited<ReturnType<SignIn>>, apiJson: ApiJson, businessId: string) {
  const cloud = createBackendCall(async () => account, apiJson)
  const call = async (pathname: string, request?: BackendRequest) =>
    recordOf(await cloud(`/api/tuskel/${encodeURIComponent(businessId)}${pathname}`, request))

  return {
    businessId,
    userId: account.userId ?? '',
    call,

    /** Null when this backend keeps no receipts. */
    async list(): Promise<Fields[] | null> {
      const answer = await call(`/channels/feed/posts?limit=${FEED_LIMIT}`).catch(error => {
        if (!backendFailure(error).unavailable) throw error
      })
      return answer && isCapable(answer) ? listOf(answer.posts).map(recordOf) : null
    },

    /** Null when it has gone. */
    async post(id: string): Promise<Fields | null> {
      const answer = await call(postRoute(id)).catch(error => {
        if (statusOfError(error) !== 404) throw error
      })
      return answer && isCapable(answer) && isRecord(answer.post) ? answer.post : null
    },

    comments: async (id: string) => listOf((await call(`${postRoute(id)}/replies`)).replies).map(recordOf),
  }
}

async function readPage(channel: Channel, listed: Fields[]): Promise<PostCard[]> {
  const readEach = <Item, Value>(items: Iterable<Item>, read: (item: Item) => Promise<Value>) =>
    pMap(items, read, { concurrency: READS_AT_ONCE })
  const readMissing = async (ids: string[], known: string[]) =>
    (await readEach(new Set(ids.filter(id => id && !known.includes(id))), channel.post)).filter(isRecord)

  const shown = listed.filter(({ post_id, kind }) => text(post_id) && !BOOKKEEPING.includes(text(kind)))
  const olderSources = await readMissing(
    listed.map(({ assignment }) => text(recordOf(assignment).source_post_id)),
    shown.map(({ post_id }) => text(post_id)),
  )
  const cards = await readEach([...shown, ...olderSources], async shownPost =>
    postCard(shownPost, await channel.comments(text(shownPost.post_id))),
  )
  const work = cards.flatMap(card => card.work)
  const olderResults = await readMissing(
    work.map(({ result_card_id }) => result_card_id ?? ''),
    cards.map(({ id }) => id),
  )
  cards.push(...olderResults.map(result => postCard(result)))

  for (const entry of work) {
    const result = cards.find(({ id }) => id === entry.result_card_id)
    if (!result) entry.result_card_id = null
    else if (entry.status === 'needs_you' && result.body)
      entry.message = `Blocked: ${ellipsize(collapseSpaces(result.body), 140)}`
  }
  return cards
}

async function readCard(channel: Channel, id: string): Promise<PostCard | null> {
  const found = await channel.post(id)
  return found && postCard(found, await channel.comments(id))
}

async function handOff(channel: Channel, cardId: string, replyId: string): Promise<FeedAnswer> {
  const source = await channel.post(cardId)
  if (!source) return NOT_READY
  const comments = await channel.comments(cardId)
  const chosen = comments.find(({ reply_id }) => reply_id === replyId)
  if (chosen?.member_type !== 'agent' || !text(chosen.member_id))
    return failed(400, "Pick a teammate's comment.")
  // A retry repeats the words first sent, even after new comments.
  const earlier = handoffsOf(source).find(({ assignment }) => assignment.source_reply_id === replyId)
  const { replayed } = await channel.call(
    '/channels/feed/assign',
    post({
      task_key: `element:${cardId}:${replyId}`,
      assignee_id: text(chosen.member_id),
      source_post_id: cardId,
      source_reply_id: replyId,
      content: text(earlier?.assignment.content) || handoffText(source, chosen, comments),
    }),
  )
  const card = await readCard(channel, cardId)
  const work = card?.work.find(({ reply_id }) => reply_id === replyId)
  if (!work) return failed(503, 'Sent. Refresh to see it.')
  return versioned({ card, work, started: work.status === 'working', replayed: replayed === true })
}

/** Of a comment or a post. */
const idOf = ({ reply_id, post_id }: Fields) => text(reply_id) || text(post_id)

const postRoute = (id: string) => `/posts/${encodeURIComponent(id)}`

const versioned = (fields: Fields) => answered<Fields>({ version: FEED_VERSION, ...fields })

function isCapable({ capabilities }: Fields): boolean {
  const receipts = recordOf(capabilities).element_receipts
  return receipts === true || (numberOf(receipts) ?? 0) >= 1
}
