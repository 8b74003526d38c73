import { expect, test } from 'vitest'
import { failures, json, type Reply, refuse } from '../../../test/fakes/backend/answers'
import { businessFeed, channelComment, channelPost } from '../../../test/fakes/backend/routes/feed'
import { signInOf } from '../../../test/fakes/backend/tokens'
import { feedCard } from '../../../test/fakes/nuvro/feedFile'
import { writeTree } from '../../../test/support/cloudFolders/trees'
import { feedAtWork } from '../../../test/support/feedAtWork'

const acme = { kind: 'cloud', businessId: 'acme' } as const
const older = { kind: 'cloud', businessId: 'older' } as const
const DECIDE = 'POST /api/business/older/feed/cards/c1/decide'

/** Two members work, and the person has approved a third card. */
async function fullLine() {
  const { tarquen, backend, clock, account } = await feedAtWork()
  const kept = businessFeed(backend.computers, 'older')
  kept.cards = [
    feedCard('c1'),
    ...['w1', 'w2'].map(id => feedCard(id, { state: 'working', needs_decision: false })),
  ]
  const read = async () => (await tarquen.feedCards({ source: older })).data?.cards
  const decide = (choice: 'approve' | 'dismiss', key: string) =>
    tarquen.feedDecide({ source: older, cardId: 'c1', choice, key })
  await read()
  expect((await decide('approve', 'tap')).data?.waiting).toBe(true)
  const sent = () => backend.requests.filter(({ route }) => route === DECIDE).map(({ body }) => body)
  return {
    tarquen,
    backend,
    clock,
    account,
    kept,
    read,
    decide,
    sent,
    freeSlot: () => Object.assign(kept.cards[1]!, { state: 'done' }),
  }
}

test('a third approval waits for a free slot, outlasts a dropped connection, and keeps its key', async () => {
  const { backend, read, decide, sent, freeSlot } = await fullLine()
  await decide('approve', 'second tap')
  expect((await read())?.[0]).toMatchObject({
    waiting: true,
    needs_decision: false,
    decision: { choice: 'approve' },
  })
  expect(sent()).toEqual([])

  freeSlot()
  backend.next(DECIDE, failures.cut, failures.broken)
  await expect.poll(async () => (await read())?.[0]?.state).toBe('working')
  expect(sent()).toEqual(Array(3).fill({ choice: 'approve', idempotency_key: 'tap' }))
})

test('a waiting approval that the backend refuses is the person’s to decide again', async () => {
  const { backend, read, sent, freeSlot } = await fullLine()
  freeSlot()
  backend.next(DECIDE, refuse(409, 'Changed'))
  await expect.poll(async () => (await read())?.[0]?.needs_decision).toBe(true)
  expect(sent()).toHaveLength(1)
})

test('a waiting approval that the person takes back never goes out', async () => {
  const { tarquen, decide, sent, freeSlot, read } = await fullLine()
  await decide('dismiss', 'no')
  freeSlot()
  await tarquen.feedCards({ source: older, filter: 'working' })
  await read()
  expect(sent()).toMatchObject([{ choice: 'dismiss' }])
})

test('a waiting approval goes out in the name of whoever has given it, or not at all', async () => {
  const { account, read, sent, freeSlot } = await fullLine()
  const ann = account.authToken
  account.authToken = signInOf('ben').token
  freeSlot()
  expect((await read())?.[0]).not.toHaveProperty('decision')
  await read()
  expect(sent()).toEqual([])

  account.authToken = ann
  await expect.poll(async () => (await read())?.[0]?.state).toBe('working')
  expect(sent()).toHaveLength(1)
})

test('an approval counts as running for three minutes when the backend never lists it', async () => {
  const { tarquen, clock, backend } = await feedAtWork()
  businessFeed(backend.computers, 'older').cards.push(feedCard('c4'))
  const waits = async (cardId: string) =>
    (await tarquen.feedDecide({ source: older, cardId, choice: 'approve' })).data?.waiting
  expect([await waits('c1'), await waits('c2'), await waits('c3')]).toEqual([false, false, true])
  clock.now += 180_001
  expect(await waits('c4')).toBe(false)
})

test('the team channel becomes cards, with the older posts that its hand-offs point to', async () => {
  const { tarquen, backend } = await feedAtWork()
  const handoff = (source_reply_id: string, receipt: object) => ({ assignment: { source_reply_id }, receipt })
  businessFeed(backend.computers).posts = [
    channelPost('new'),
    ...Array.from({ length: 49 }, (_, n) =>
      channelPost(`claim${n}`, { kind: 'claim', assignment: { source_post_id: n ? 'old' : 'gone' } }),
    ),
    channelPost('why', { kind: 'failed', content: 'No\naccess' }),
    channelPost('old', {
      assignments: [
        handoff('r1', { state: 'pending' }),
        handoff('r2', { state: 'blocked', result_post_id: 'why', next_owner: { id: 'ann', name: 'Ann' } }),
        handoff('r3', { state: 'accepted', result_post_id: 'gone' }),
        handoff('r4', { state: 'unheard of' }),
      ],
    }),
  ]
  const cards = async (asked = {}) => (await tarquen.feedCards({ source: acme, ...asked })).data?.cards
  expect(await cards()).toMatchObject([
    { id: 'new' },
    {
      id: 'old',
      work: [
        { status: 'failed', message: 'Not sent yet', can_retry: true },
        { status: 'needs_you', message: 'Blocked: No access', next_owner: 'user:ann' },
        { status: 'waiting', result_card_id: null },
      ],
    },
    { id: 'why', kind: 'result', state: 'failed' },
  ])
  expect(await cards({ filter: 'needs_decision' })).toMatchObject([{ id: 'old' }])
  expect(await cards({ cursor: 'old' })).toEqual([])
})

test('lists that are read at once cost one page, but none that was begun before the person’s own words', async () => {
  const { tarquen, backend } = await feedAtWork()
  businessFeed(backend.computers).posts = ['p1', 'p2'].map(id => channelPost(id))
  const list = (filter: 'all' | 'working') => tarquen.feedCards({ source: acme, filter })
  await Promise.all([list('all'), list('working')])
  expect(backend.requests).toHaveLength(3)

  const [, before] = [await tarquen.feedSay({ source: acme, text: 'Hello' }), list('all')]
  await tarquen.feedSay({ source: acme, text: 'Anybody?' })
  const [after] = await Promise.all([list('all'), before])
  expect(after.data?.cards).toHaveLength(4)
})

test('a teammate’s comment is handed off, and a retry repeats the words first sent', async () => {
  const { tarquen, backend } = await feedAtWork()
  businessFeed(backend.computers).posts = [channelPost('p1', { replies: [channelComment('r1', 'I can.')] })]
  const card = { source: acme, cardId: 'p1' }
  await tarquen.feedReply({ ...card, text: 'Please do' })
  expect(await tarquen.feedWork({ ...card, replyId: 'r2' })).toMatchObject({
    message: "Pick a teammate's comment.",
  })
  expect((await tarquen.feedWork({ ...card, replyId: 'r1' })).data).toMatchObject({
    started: false,
    replayed: false,
  })
  await tarquen.feedReply({ ...card, text: 'Later words' })
  expect((await tarquen.feedWork({ ...card, replyId: 'r1' })).data).toMatchObject({ replayed: true })
  const content = expect.stringMatching(/^Post p1\n\nConcierge: I can\.\n\nOther comments:\n.*: Please do$/)
  const handoff = { task_key: 'element:p1:r1', assignee_id: 'concierge', content }
  expect(backend.requests.filter(({ route }) => route.endsWith('/assign'))).toMatchObject([
    { body: handoff },
    { body: handoff },
  ])
})

test('words that arrived without an answer are there once, also after a second try', async () => {
  const { tarquen, backend } = await feedAtWork()
  const { posts } = businessFeed(backend.computers)
  const { replies } = posts[0]!
  const by = (member_id: string) => ({ member_id, member_type: 'user' })
  const arrives =
    (list: object[], words: object): Reply =>
    response => {
      list.push(words)
      response.destroy()
    }
  backend.next(
    'POST /api/tuskel/acme/channels/feed/posts',
    arrives(posts, channelPost('p3', { content: 'Hello', ...by('ann') })),
  )
  backend.next(
    'POST /api/tuskel/acme/posts/p2/replies',
    arrives(replies, channelComment('r2', 'Yes', by('ann'))),
    // Only a colleague's arrives.
    arrives(replies, channelComment('r3', 'Thanks', by('ben'))),
  )
  const say = () => tarquen.feedSay({ source: acme, text: 'Hello' })
  const reply =
    (text: string, cardId = 'p2') =>
    () =>
      tarquen.feedReply({ source: acme, cardId, text })
  // The comments of another post have the same ids.
  for (const text of ['Yes', 'Thanks']) await reply(text, 'p1')()
  for (const send of [say, reply('Yes'), reply('Thanks')])
    expect([(await send()).ok, (await send()).ok]).toEqual([false, true])
  expect(posts.filter(({ content }) => content === 'Hello')).toHaveLength(1)
  const said = replies.slice(1).map(({ member_id, content }) => `${member_id}: ${content}`)
  expect(said).toEqual(['ann: Yes', 'ben: Thanks', 'ann: Thanks'])
})

test('the same comment again is another one, also when its first try fails', async () => {
  const { tarquen, backend } = await feedAtWork()
  const { replies } = businessFeed(backend.computers).posts[0]!
  const reply = async () => (await tarquen.feedReply({ source: acme, cardId: 'p2', text: 'Yes' })).ok
  expect(await reply()).toBe(true)
  backend.next('POST /api/tuskel/acme/posts/p2/replies', failures.broken)
  expect([await reply(), await reply()]).toEqual([false, true])
  expect(replies.filter(({ content }) => content === 'Yes')).toHaveLength(2)
})

test('words are posted in the name of whoever has sent them, also when somebody else signs in meanwhile', async () => {
  const { tarquen, backend, account } = await feedAtWork()
  const { posts } = businessFeed(backend.computers)
  backend.next('GET /api/tuskel/acme/channels/feed/posts', response => {
    Object.assign(account, { authToken: signInOf('ben').token, userId: 'ben' })
    json({ posts, capabilities: { element_receipts: 1 } })(response)
  })
  expect((await tarquen.feedSay({ source: acme, text: 'Hello' })).ok).toBe(true)
  expect(posts[0]).toMatchObject({ content: 'Hello', member_id: 'ann' })
})

test('what a backend lacks is unavailable, and what fails is told in words', async () => {
  const { tarquen, backend } = await feedAtWork()
  expect((await tarquen.feedAbilities({ source: acme })).data?.post).toBe(true)
  expect((await tarquen.feedAbilities({ source: older })).data?.post).toBe(false)
  expect((await tarquen.feedSay({ source: acme, text: 'Hello' })).data).toMatchObject({
    card: { body: 'Hello' },
  })
  expect(await tarquen.feedSay({ source: older, text: 'Hello' })).toMatchObject({ unavailable: true })
  backend.next('GET /api/business/acme/feed/theme', [])
  expect(await tarquen.feedTheme({ source: acme })).toMatchObject({ status: 502 })
  backend.next('GET /api/tuskel/acme/posts/p2/replies', failures.broken)
  expect(await tarquen.feedCards({ source: acme })).toMatchObject({ ok: false, status: 503 })

  const signedOut = await feedAtWork({ signIn: async () => ({ backendUrl: backend.url }) })
  expect(await signedOut.tarquen.feedCards({ source: acme })).toMatchObject({
    status: 401,
    message: 'Sign in to see this.',
  })
})

test('reading events go out in slices of fifty', async () => {
  const { tarquen, backend } = await feedAtWork()
  const events = Array(600).fill({ event: 'card_seen', session_id: 's1', at: 'noon' })
  expect((await tarquen.feedEvents({ source: acme, events })).data).toEqual({ accepted: 500 })
  expect(backend.requests.map(({ body }) => body.events)).toEqual(Array(10).fill(events.slice(0, 50)))
})

test('the opening line is there after a warm call, for five minutes', async () => {
  const { tarquen, backend, clock } = await feedAtWork()
  const line = 'Approve the invoice for March hosting'
  const today = new Date(clock.now).toISOString().slice(0, 10)
  writeTree(backend.computers.ofBusiness().folder, { 'nuvro/now.md': `## Needs you (${today})\n- ${line}` })
  const opening = async (warm = false) => (await tarquen.feedOpening({ source: acme, warm })).data?.line
  expect([await opening(), await opening(true), await opening()]).toEqual([null, null, line])
  clock.now += 300_000
  expect(await opening()).toBe(null)
})
