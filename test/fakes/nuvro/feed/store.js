/** What the stand-in's feed commands share: their words, their answers, and the one file that they keep. */
import { randomBytes } from 'node:crypto'
import { existsSync, readdirSync, writeSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { args, readJson, readText, takeLock, writeJson } from '../tool.js'

const FILE = '.nuvro/state/feed/feed.json'
const LOCK = '.nuvro/feed.lock'

const wordsAt = args.includes('--') ? args.indexOf('--') : args.length
const flags = args.slice(0, wordsAt)

/** What follows `--`. None of it is ever a flag. */
export const words = args.slice(wordsAt + 1)
export const hasFlag = name => flags.includes(name)
export const option = name =>
  hasFlag(name)
    ? flags[flags.indexOf(name) + 1]
    : flags.find(flag => flag.startsWith(`${name}=`))?.slice(name.length + 1)

/** How long a member takes for a word. By default all is instant, and approved work never ends by itself. */
export const pace = Number(process.env.FAKE_FEED_PACE_MS ?? 0)
export const pause = (beats = 1) => wait(pace * beats)

export const PERSON = { id: 'you', name: 'You', type: 'user' }
export const now = () => new Date().toISOString()
export const newId = prefix => `${prefix}${randomBytes(5).toString('hex')}`

export const emit = line => console.log(JSON.stringify(line))
export const answer = fields => emit({ ok: true, version: 'nuvro.feed.v1', ...fields })

export function refuse(message, code) {
  writeSync(1, `${JSON.stringify({ ok: false, error: { message, code } })}\n`)
  process.exit(1)
}

export function onlyForPeople() {
  if (process.env.CLAUDECODE || process.env.NUVRO_DISPATCH_DEPTH)
    refuse('Only a person can do that.', 'person_only')
}

/** `cards` has the newest first, `messages` goes by card, `off` names the members who sleep. */
export const readFeed = () => ({
  cards: [],
  messages: {},
  notes: [],
  off: [],
  theme: { text: '' },
  settings: { default_engine: 'claude', model_in_effect: null, everyone: false },
  ideasUsed: 0,
  ...readJson(FILE),
})

export function changeFeed(change) {
  const unlock = takeLock(LOCK)
  const feed = readFeed()
  const result = change(feed)
  writeJson(FILE, feed)
  unlock()
  return result
}

export const cardOf = (feed, id = words[0]) =>
  feed.cards.find(card => card.id === id) ?? refuse('That card is gone.', 'not_found')

export function addCard(feed, fields) {
  const needs_decision = fields.kind === 'proposal'
  const card = {
    id: newId(needs_decision ? 'idea:' : 'post:'),
    title: '',
    body: '',
    created_at: now(),
    state: needs_decision ? 'pending' : 'done',
    needs_decision,
    reactions: [],
    replies: [],
    ...fields,
  }
  feed.cards.unshift(card)
  return card
}

export function addReply(card, author, text) {
  if (/\bsk-\w{8}|password\s*[:=]/i.test(text)) refuse('That looks like a password or a key.', 'holds_key')
  const reply = { id: newId('r'), author, text, at: now() }
  card.replies = [...(card.replies ?? []), reply]
  card.reply_count = card.replies.length
  return reply
}

export const authorOf = slug => ({
  id: `agent:${slug}`,
  name: slug[0].toUpperCase() + slug.slice(1),
  type: 'agent',
})

export const membersOf = feed =>
  (existsSync('nuvro/team') ? readdirSync('nuvro/team') : [])
    .filter(name => !/^[._]/.test(name) && existsSync(`nuvro/team/${name}/MEMBER.md`))
    .map(name => ({
      name,
      role: /^role:\s*"?(.*?)"?$/m.exec(readText(`nuvro/team/${name}/MEMBER.md`))?.[1] ?? null,
      on: !feed.off.includes(name),
      engine: feed.settings.default_engine,
    }))

export const awake = feed =>
  membersOf(feed)
    .filter(({ on }) => on)
    .map(({ name }) => name)
