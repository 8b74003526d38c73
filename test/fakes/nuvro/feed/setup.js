/** A project's first members and first cards. */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { readJson, writeJson } from '../tool.js'
import {
  addCard,
  answer,
  authorOf,
  cardOf,
  changeFeed,
  emit,
  membersOf,
  option,
  pause,
  readFeed,
  words,
} from './store.js'

const FILE = '.nuvro/state/feed/setup.json'
const FIRST_TEAM = { navigator: 'Plans the work', builder: 'Does the work' }
const QUESTIONS = ['What is this project for?', 'What should the team never touch?']

const team = () => membersOf(readFeed()).map(({ name }) => name)

export const setupCommands = {
  start() {
    const created = hire()
    const goal = option('--goal') ?? null
    changeFeed(feed => goal && Object.assign(feed.theme, { text: goal }))
    answer({ started: true, created, members: team(), goal })
  },

  async setup() {
    if (words[0] === 'skip')
      return answer(changeFeed(feed => answerSetupQuestion(feed, cardOf(feed, words[1]).id, 'skipped')))
    const cards = []
    async function step(kind, write) {
      await pause(10)
      cards.push(changeFeed(write).id)
      emit({ type: 'step', kind, card_id: cards.at(-1) })
    }
    const joined = hire()
    for (const slug of joined) {
      const body = `I have joined the team. ${FIRST_TEAM[slug]}: that is me.`
      await step('join', feed => addCard(feed, { kind: 'post', author: authorOf(slug), body }))
    }
    const files = readdirSync('.').length
    const body = `I looked through the project: it has ${files} files and folders at the top.`
    await step('finding', feed => addCard(feed, { kind: 'post', author: authorOf(team()[0]), body }))
    await step('ask', feed => askNext(feed, []))
    emit({
      type: 'done',
      new_project: joined.length > 0,
      joined,
      team: team(),
      cards,
      read: { files, findings: 1, took_ms: 1 },
      asks: { total: QUESTIONS.length, left: QUESTIONS.length },
    })
  },
}

/** If this card has the waiting question, the next one follows. */
export function answerSetupQuestion(feed, cardId, status) {
  const asks = readJson(FILE)?.asks ?? []
  const ask = asks.find(({ card_id, status }) => card_id === cardId && status === 'waiting')
  if (!ask) return { skipped: false }
  ask.status = status
  askNext(feed, asks)
  return { skipped: status === 'skipped' }
}

function askNext(feed, asks) {
  const title = QUESTIONS[asks.length]
  const card = title && addCard(feed, { kind: 'question', author: authorOf(team()[0]), title })
  writeJson(FILE, { asks: card ? [...asks, { card_id: card.id, status: 'waiting' }] : asks })
  return card
}

function hire() {
  if (team().length > 0) return []
  for (const [slug, role] of Object.entries(FIRST_TEAM)) {
    mkdirSync(`nuvro/team/${slug}`, { recursive: true })
    const { name } = authorOf(slug)
    writeFileSync(`nuvro/team/${slug}/MEMBER.md`, `---\nname: ${name}\nrole: ${role}\n---\n\n# ${name}\n`)
  }
  return Object.keys(FIRST_TEAM)
}
