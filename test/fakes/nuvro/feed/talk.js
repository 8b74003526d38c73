/** Members who answer, and members who have ideas: at once, or word by word with `--stream`. */

import { answerSetupQuestion } from './setup.js'
import {
  addCard,
  addReply,
  answer,
  authorOf,
  awake,
  cardOf,
  changeFeed,
  emit,
  hasFlag,
  newId,
  now,
  onlyForPeople,
  option,
  PERSON,
  pause,
  readFeed,
  refuse,
  words,
} from './store.js'

const HELP = `Usage:
  nuvro feed cards [--filter <filter>] [--cursor <cursor>]
  nuvro feed talk <card> <message> [--choose <id>] [--stream]
  nuvro feed talk --member <name> <card> [<words>] [--independent] [--stream]
  nuvro feed ping [<member>] [--reason scroll|heartbeat|event|refresh|more] [--stream]
  nuvro feed reply <card> <text>   at most 1000 characters
  nuvro feed replies <card>
  nuvro feed discuss <card> [--retry]
  nuvro feed work <card> --reply <id> [--retry]
  nuvro feed dismiss <card>... [--undo]
  nuvro feed clear --confirm
  nuvro feed start <folder> [--goal=<goal>]
  nuvro feed setup [--stream]
  nuvro feed setup skip <card>`

const CHOICES = [
  { id: 'smaller', label: 'Make it smaller' },
  { id: 'keep', label: 'Keep it as it is' },
]

const IDEAS = [
  ['Write down what changed this week', 'Nobody remembers it by Friday.'],
  ['Check the oldest open task', 'It has not moved for a month, and may be done already.'],
  ['Put the loose notes into one place', 'The same thing is written in three files, in three ways.'],
  ['Try the backup once', 'A backup that was never restored is a hope.'],
  ['List what runs out before spring', 'Ordering early costs less.'],
  ['Ask what nobody uses any more', 'Less to keep in order leaves more time.'],
]

const tell = line => hasFlag('--stream') && emit(line)
const finish = fields => (hasFlag('--stream') ? emit({ type: 'done', ...fields }) : answer(fields))

export const talkCommands = {
  talk: () => (hasFlag('--help') ? console.log(HELP) : hasFlag('--member') ? ask() : talk()),
  messages: () => answer({ messages: readFeed().messages[words[0]] ?? [] }),
  ping,
  more: ping,
}

async function talk() {
  onlyForPeople()
  const choice = CHOICES.find(({ id }) => id === option('--choose'))
  const message = { id: newId('m'), from: PERSON, text: choice?.label ?? words[1], at: now() }
  const { author } = save(message)
  tell({ type: 'saved', message })
  const text = choice
    ? 'Good, I have noted that on the card.'
    : 'That makes sense. Shall I make it smaller first?'
  await spell(text, { type: 'chunk' })
  const reply = { id: newId('m'), from: author, text, at: now(), ...(!choice && { choices: CHOICES }) }
  const card = save(reply, (card, feed) => {
    answerSetupQuestion(feed, card.id, 'done')
    if (choice?.id === 'smaller')
      Object.assign(card, { title: `A first step: ${card.title}`, revised_at: now() })
    if (!/\b(always|never)\b/i.test(message.text)) return
    feed.notes.push({ id: newId('n'), line: message.text, at: now() })
    tell({ type: 'learned', note: feed.notes.at(-1) })
  })
  tell({ type: 'reply', message: reply })
  if (choice?.id === 'smaller') tell({ type: 'revision', card })
  if (!choice) tell({ type: 'choices', choices: CHOICES })
  finish({ message, reply, card, reply_pending: false })
}

const save = (message, also) =>
  changeFeed(feed => {
    const card = cardOf(feed)
    feed.messages[card.id] = [...(feed.messages[card.id] ?? []), message]
    also?.(card, feed)
    return Object.assign(card, { message_count: feed.messages[card.id].length, last_message_at: message.at })
  })

async function ask() {
  const member = option('--member')
  if (!awake(readFeed()).includes(member)) refuse(`${authorOf(member).name} is asleep.`, 'member_off')
  const said = words[1] ? changeFeed(feed => addReply(cardOf(feed), PERSON, words[1])) : null
  if (said) tell({ type: 'saved', reply: said })
  const text = 'From where I stand it is worth a try. I would begin with the smallest part.'
  await spell(text, { type: 'chunk' })
  finish(
    changeFeed(feed => ({
      member,
      said,
      reply: addReply(cardOf(feed), authorOf(member), text),
      card: cardOf(feed),
    })),
  )
}

/** Each member has one idea, as long as there are any. Nobody has one unless the person asks. */
async function ping() {
  const reason = option('--reason') ?? 'more'
  const members = awake(readFeed()).filter(name => !words[0] || name === words[0])
  const isAsked = words[0] || !['scroll', 'heartbeat'].includes(reason)
  for (const member of members) {
    tell({ type: 'member_started', member })
    const idea = isAsked && changeFeed(feed => IDEAS[feed.ideasUsed++])
    if (idea) await propose(member, ...idea)
    tell({ type: 'member_done', member })
  }
  finish({ pinged: members.length, reason })
}

async function propose(member, title, why) {
  const draft = { member, temp_id: newId('d') }
  tell({ type: 'card_started', ...draft, kind: 'proposal' })
  await spell(title, { type: 'chunk', ...draft, field: 'title' })
  await spell(why, { type: 'chunk', ...draft, field: 'why' })
  const card = changeFeed(feed => addCard(feed, { kind: 'proposal', author: authorOf(member), title, why }))
  tell({ type: 'card_done', ...draft, card })
}

async function spell(text, line) {
  if (!hasFlag('--stream')) return
  for (const word of text.split(/(?<= )/)) {
    await pause()
    emit({ ...line, text: word })
  }
}
