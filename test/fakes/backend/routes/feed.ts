/**
 * A business computer's feed. Acme keeps receipts, so its cards are the posts of its team channel; every other business
 * has only the feed routes.
 */
import type { FeedCardWire } from '../../../../src/types'
import { feedCard, teammate } from '../../nuvro/feedFile'
import { refuse } from '../answers'
import type { FakeComputers } from '../cloudComputers'
import type { Answer, RoutedCall, Routes } from '../routing'

type Fields = Record<string, unknown>
type Post = Fields & {
  post_id: string
  replies: Fields[]
  assignments: { assignment: Fields; receipt: Fields }[]
}
export type BusinessFeed = ReturnType<typeof newFeed>

const version = 'nuvro.feed.v1'
const capabilities = { element_receipts: 1 }
const concierge = { member_id: 'concierge', member_name: 'Concierge', member_type: 'agent' }
const feeds = new WeakMap<object, BusinessFeed>()

/** The stand-in's feed for a business. Tests may change it. */
export function businessFeed(computers: FakeComputers, businessId = 'acme'): BusinessFeed {
  const computer = computers.ofBusiness(businessId)
  if (!feeds.has(computer)) feeds.set(computer, newFeed())
  return feeds.get(computer)!
}

export const channelPost = (post_id: string, fields: Fields = {}): Post => ({
  post_id,
  kind: 'message',
  content: `Post ${post_id}`,
  created_at: new Date().toISOString(),
  ...concierge,
  replies: [],
  assignments: [],
  ...fields,
})

export const channelComment = (reply_id: string, content: string, by: Fields = concierge) => ({
  reply_id,
  content,
  created_at: new Date().toISOString(),
  ...by,
})

function newFeed() {
  return {
    /** The newest first. */
    posts: [
      channelPost('p2', {
        content: 'Four customers asked about delivery times this week.',
        replies: [channelComment('r1', 'I can put the times on the order page.')],
      }),
      channelPost('p1', { kind: 'result', content: 'All 18 messages of the weekend are answered.' }),
    ],
    cards: ['c1', 'c2', 'c3'].map(id => feedCard(id, { author: teammate('Concierge') })),
    messages: {} as Record<string, Fields[]>,
    theme: { text: 'Answer every customer within an hour' },
    settings: { default_engine: 'nuvro', everyone: false } as Fields,
    members: [{ name: 'concierge', role: 'Answers customers', on: true }],
  }
}

type Handler<Subject> = (subject: Subject, call: RoutedCall) => Answer

const ofFeed = (handle: Handler<BusinessFeed>) => (call: RoutedCall) =>
  handle(businessFeed(call.computers, call.params.id), call)

const ofChannel = (handle: Handler<Post[]>) =>
  ofFeed(({ posts }, call) => (call.params.id === 'acme' ? handle(posts, call) : refuse(404, 'Not found')))

const ofPost = (handle: Handler<Post>) =>
  ofChannel((posts, call) => {
    const post = posts.find(({ post_id }) => post_id === (call.params.post ?? call.body.source_post_id))
    return post ? handle(post, call) : refuse(404, 'Post not found')
  })

const ofCard = (handle: Handler<FeedCardWire>) =>
  ofFeed(({ cards }, call) => {
    const card = cards.find(({ id }) => id === decodeURIComponent(call.params.card!))
    return card ? handle(card, call) : refuse(409, 'That card is gone.')
  })

const byPerson = ({ person }: RoutedCall) => ({
  member_id: person.id,
  member_name: person.name,
  member_type: 'user',
})

const CHANNEL = '/api/tuskel/:id'
const FEED = '/api/business/:id/feed'

export const routes: Routes = {
  [`GET ${CHANNEL}/channels/feed/posts`]: ofChannel((posts, { query }) => ({
    posts: posts.slice(0, Number(query.get('limit'))),
    capabilities,
  })),
  [`POST ${CHANNEL}/channels/feed/posts`]: ofChannel((posts, call) => {
    posts.unshift(channelPost(`p${posts.length + 1}`, { ...call.body, ...byPerson(call) }))
    return posts[0]!
  }),
  [`GET ${CHANNEL}/posts/:post`]: ofPost(post => ({ post, capabilities })),
  [`GET ${CHANNEL}/posts/:post/replies`]: ofPost(({ replies }) => ({ replies })),
  [`POST ${CHANNEL}/posts/:post/replies`]: ofPost(({ replies }, call) => {
    replies.push(channelComment(`r${replies.length + 1}`, String(call.body.content), byPerson(call)))
    return replies.at(-1)!
  }),
  [`POST ${CHANNEL}/channels/feed/assign`]: ofPost(({ assignments }, { body }) => {
    const known = assignments.find(({ assignment }) => assignment.source_reply_id === body.source_reply_id)
    if (!known)
      assignments.push({
        assignment: { ...body, assignee_name: 'Concierge' },
        receipt: { state: 'delivered' },
      })
    else if (known.receipt.state === 'pending') known.receipt.state = 'delivered'
    return { replayed: Boolean(known) }
  }),

  [`GET ${FEED}/cards`]: ofFeed(({ cards, theme }, { query }) => {
    const lists: Record<string, FeedCardWire[]> = {
      needs_decision: cards.filter(card => card.needs_decision),
      working: cards.filter(({ state }) => state === 'working'),
      done: cards.filter(({ state }) => state === 'done'),
    }
    const counts = Object.fromEntries(Object.entries(lists).map(([name, { length }]) => [name, length]))
    return { version, cards: lists[query.get('filter') ?? ''] ?? cards, next_cursor: null, counts, theme }
  }),
  [`POST ${FEED}/cards/:card/decide`]: ofCard((card, { body: { choice } }) => {
    if (!card.needs_decision && card.decision?.choice !== choice) return refuse(409, 'Already decided.')
    const replayed = !card.needs_decision
    const decision = { choice, by: 'you', at: new Date().toISOString(), note: null }
    Object.assign(card, { needs_decision: false, decision, state: choice === 'approve' ? 'working' : 'done' })
    return { version, card, decision, outcome: { started: choice === 'approve' }, replayed, waiting: false }
  }),
  [`GET ${FEED}/cards/:card/messages`]: ofFeed(({ messages }, { params }) => ({
    messages: messages[params.card!] ?? [],
  })),
  [`POST ${FEED}/cards/:card/messages`]: ofFeed(({ messages }, { body, params, person }) => {
    const said = messages[params.card!] ?? []
    const from = { id: person.id, name: person.name, type: 'user' }
    const message = { id: `m${said.length + 1}`, from, text: body.text, at: new Date().toISOString() }
    messages[params.card!] = [...said, message]
    return { message, reply_pending: true }
  }),
  [`POST ${FEED}/cards/pass`]: ({ body }) => ({ passed: body.card_ids }),
  [`POST ${FEED}/events`]: () => ({ ok: true }),
  [`POST ${FEED}/ideas/more`]: () => ({ pinged: 1 }),
  [`POST ${FEED}/ping`]: ({ body }) => ({ pinged: 1, reason: body.reason }),
  [`GET ${FEED}/notes`]: () => ({ notes: [] }),
  [`GET ${FEED}/theme`]: ofFeed(({ theme }) => theme),
  [`PUT ${FEED}/theme`]: ofFeed(({ theme }, { body }) => Object.assign(theme, body)),
  [`GET ${FEED}/settings`]: ofFeed(({ settings }) => ({ settings })),
  [`PUT ${FEED}/settings`]: ofFeed(({ settings }, { body }) => ({ settings: Object.assign(settings, body) })),
  [`GET ${FEED}/engines`]: () => ({
    engines: [{ id: 'nuvro', name: 'Nuvro', where: 'nuvro' }],
    default_engine: 'nuvro',
  }),
  [`GET ${FEED}/members`]: ofFeed(({ members }) => ({ members })),
  [`PUT ${FEED}/members/:name`]: ofFeed(({ members }, { body, params }) => {
    for (const member of members) if (member.name === params.name) member.on = body.on === true
    return { members }
  }),
}
