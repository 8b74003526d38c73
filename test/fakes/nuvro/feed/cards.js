/** Reading cards, and what the person does to them. At most two members work at once; further approvals queue. */
import { spawn } from 'node:child_process'
import {
  addCard,
  addReply,
  answer,
  authorOf,
  awake,
  cardOf,
  changeFeed,
  hasFlag,
  newId,
  now,
  onlyForPeople,
  option,
  PERSON,
  pace,
  pause,
  readFeed,
  refuse,
  words,
} from './store.js'

const PAGE = 20

const FILTERS = {
  all: () => true,
  needs_decision: card => card.needs_decision,
  working: card => card.state === 'working' || card.run?.status === 'queued',
  done: card => card.kind === 'result',
}

export const cardCommands = {
  cards() {
    const { cards, theme } = readFeed()
    const shown = cards.filter(card => !card.dismissed)
    const listed = shown.filter(FILTERS[option('--filter') ?? 'all'])
    const from = listed.findIndex(({ id }) => id === option('--cursor')) + 1
    const page = listed.slice(from, from + PAGE)
    answer({
      cards: page,
      next_cursor: from + PAGE < listed.length ? page.at(-1).id : null,
      counts: {
        all: shown.length,
        needs_decision: shown.filter(FILTERS.needs_decision).length,
        working: shown.filter(({ state }) => state === 'working').length,
        done: shown.filter(FILTERS.done).length,
      },
      theme,
    })
  },

  decide: onCard((card, feed) => {
    const choice = words[1]
    const replayed = card.decision?.choice === choice
    if (!replayed) {
      if (!card.needs_decision) refuse('This card has changed meanwhile.', 'state_changed')
      if (card.can_decide === false) refuse(card.cannot_decide_reason)
      Object.assign(card, { needs_decision: false, decision: { choice, by: 'you', at: now(), note: null } })
      if (choice === 'approve' && card.kind === 'proposal') enqueue(feed, card)
      else card.state = 'done'
    }
    const outcome = { started: card.state === 'working', reason: null, mission_task_id: null }
    return { decision: card.decision, outcome, replayed, waiting: card.run?.status === 'queued' }
  }),

  /** Unlike the real tool, lets a test end a member's work. */
  async finish() {
    await pause(400)
    changeFeed(feed => {
      const card = cardOf(feed)
      Object.assign(card, { state: 'done', run: undefined, progress: undefined })
      const proof = {
        summary: 'Tried twice, with the same result.',
        checks: [{ name: 'Dry run', passed: true }],
      }
      const title = `Done: ${card.title}`
      const result = addCard(feed, { kind: 'result', author: card.author, title, result_of: card.id, proof })
      for (const work of feed.cards.flatMap(other => other.work ?? []))
        if (work.card_id === card.id) Object.assign(work, { status: 'done', result_card_id: result.id })
      advanceQueue(feed)
    })
  },

  pass: () =>
    changeFeed(({ cards }) => {
      for (const card of cards.filter(({ id }) => words.includes(id)))
        Object.assign(card, { seen: true, pass_count: (card.pass_count ?? 0) + 1 })
      answer({ passed: words })
    }),

  dismiss() {
    onlyForPeople()
    const done = changeFeed(({ cards }) => {
      const found = cards.filter(card => words.includes(card.id) && !card.needs_decision)
      for (const card of found) card.dismissed = !hasFlag('--undo')
      return found.map(({ id }) => id)
    })
    const skipped = words.filter(id => !done.includes(id)).map(id => ({ id, reason: 'needs_decision' }))
    answer({ [hasFlag('--undo') ? 'restored' : 'dismissed']: done, skipped })
  },

  react: onCard(card => {
    card.reactions ??= []
    if (!card.reactions.some(({ emoji }) => emoji === words[1]))
      card.reactions.push({ emoji: words[1], by: [] })
    const row = card.reactions.find(({ emoji }) => emoji === words[1])
    row.mine = !row.mine
    row.by = row.mine ? [...row.by, { name: PERSON.name }] : row.by.filter(({ name }) => name !== PERSON.name)
    row.count = row.by.length
  }),

  reply: onCard(card => ({ reply: addReply(card, PERSON, words[1]) })),

  replies() {
    const card = cardOf(readFeed())
    answer({ card, replies: card.replies ?? [], reply_count: card.replies?.length ?? 0 })
  },

  say() {
    const kind = hasFlag('--ask') ? 'question' : 'post'
    answer({ card: changeFeed(feed => addCard(feed, { kind, author: PERSON, body: words[0] })) })
  },

  discuss: onCard((card, feed) => {
    const about = card.replies?.findLast(({ author }) => author.type === 'user')?.id ?? card.id
    if (card.discussion?.about === about && !hasFlag('--retry')) return
    const opinions = [
      'I would try it small first, and measure for a week.',
      'Agreed. I can keep the notes on it.',
    ]
    const picks = awake(feed)
      .slice(0, 2)
      .map(member => ({ member, status: 'answered' }))
    for (const [at, { member }] of picks.entries()) addReply(card, authorOf(member), opinions[at])
    const end = picks.length
      ? { status: 'done' }
      : { status: 'stopped', message: 'Nobody is awake.', can_retry: true }
    card.discussion = { about, round: 1, rounds_max: 2, picks, updated_at: now(), ...end }
  }),

  work: onCard((card, feed) => {
    const reply = card.replies?.find(({ id, author }) => id === option('--reply') && author.type === 'agent')
    if (!reply) refuse("Pick a teammate's comment.")
    const known = card.work?.find(({ reply_id }) => reply_id === reply.id)
    if (known && !(known.can_retry && hasFlag('--retry'))) return { work: known, replayed: true }
    const decision = { choice: 'approve', by: 'you', at: now(), note: null }
    const task = addCard(feed, {
      kind: 'proposal',
      author: reply.author,
      title: reply.text,
      needs_decision: false,
      decision,
    })
    enqueue(feed, task)
    const started = task.state === 'working'
    const work = {
      id: newId('w'),
      reply_id: reply.id,
      member: reply.author.name,
      status: started ? 'working' : 'waiting',
      card_id: task.id,
    }
    card.work = [...(card.work ?? []).filter(other => other !== known), work]
    return { work, started, replayed: false }
  }),

  clear() {
    if (!hasFlag('--confirm')) refuse('Add --confirm to clear the feed.')
    const cleared = changeFeed(feed => {
      const before = feed.cards.length
      feed.cards = feed.cards.filter(({ id }) => !id.startsWith('post:'))
      return before - feed.cards.length
    })
    answer({ cleared })
  },
}

/** Changes the card that the first word names, and answers it. */
function onCard(change) {
  return () => {
    onlyForPeople()
    answer(changeFeed(feed => ({ ...change(cardOf(feed), feed), card: cardOf(feed) })))
  }
}

function enqueue(feed, card) {
  card.run = { status: 'queued', queued_at: now() }
  advanceQueue(feed)
}

function advanceQueue({ cards }) {
  const queue = cards
    .filter(({ run }) => run?.status === 'queued')
    .sort((a, b) => a.run.queued_at.localeCompare(b.run.queued_at))
  const free = Math.max(0, 2 - cards.filter(({ state }) => state === 'working').length)
  for (const card of queue.splice(0, free)) {
    Object.assign(card, {
      state: 'working',
      run: { status: 'running', started_at: now(), limit_minutes: 30 },
    })
    if (pace)
      spawn(process.execPath, [process.argv[1], 'feed', 'finish', '--', card.id], { stdio: 'ignore' }).unref()
  }
  for (const [at, card] of queue.entries()) card.run.position = at + 1
}
