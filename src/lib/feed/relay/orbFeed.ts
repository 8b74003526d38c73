/** What the Orb and the command line know of the feed, and what they can be asked to do with it. */
import { compactInlineText } from '../../base/text/plainText'
import { pluralize } from '../../base/text/pluralize'
import type { FeedGlance } from './feedGlance'
import type { FeedCardSummary, FeedCommand, FeedSnapshot } from './feedSnapshotRelay'

export type FeedIntent = FeedCommand | { type: 'open' } | { type: 'open-ask' }

export interface KnownFeed {
  snapshot?: FeedSnapshot | null
  glance?: FeedGlance | null
}

const LONGEST_ACCOUNT = 700
const LONGEST_SENTENCE = 400

const FEED = '(?:the |my |our )?(?:element(?: feed)?|feed)'
const OPEN = `(?:open|show(?: me)?|go to|take me to|switch to) ${FEED}`
const sentence = (pattern: string) => new RegExp(`^(?:please )?(?:${pattern})$`, 'i')

const SET_GOAL = [
  sentence(`(?:set|change|make) (?:${FEED}(?:'s)? |(?:the |our )?team(?:'s)? |the |our )goal(?: to|:) (.+)`),
  sentence(`(?:set|change) (?:the |our )?goal (?:in|on|of|for) ${FEED}(?: to|:) (.+)`),
]

const PLAIN_INTENTS: [RegExp, FeedIntent][] = [
  [sentence(OPEN), { type: 'open' }],
  [
    sentence(`${OPEN},? and (?:tell|show) me what (?:needs|waits for) me|what needs me (?:in|on) ${FEED}`),
    { type: 'open-ask' },
  ],
  [
    sentence(`refresh ${FEED}|ask (?:the|my) team for (?:some )?(?:new|fresh|more) ideas`),
    { type: 'refresh' },
  ],
]

export function parseFeedIntent(said: unknown): FeedIntent | null {
  if (typeof said !== 'string' || said.length > LONGEST_SENTENCE) return null
  const words = said.replace(/\s+/g, ' ').replaceAll('’', "'").trim()
  const goal = SET_GOAL.map(pattern => pattern.exec(words)?.[1]).find(Boolean)
  if (goal) {
    const text = goal.replace(/^["“']+|["”'.!]+$/g, '').trim()
    return text && !/\?|\b(?:(?:can|could|would) you|help me)\b/i.test(goal)
      ? { type: 'set-goal', text }
      : null
  }
  const bare = words
    .replace(/[.!?]+$/, '')
    .replace(/(?:,? (?:please|for me|now))+$/i, '')
    .trim()
  return PLAIN_INTENTS.find(([pattern]) => pattern.test(bare))?.[1] ?? null
}

/** Answers the spoken reply. */
export function runFeedIntent(
  intent: FeedIntent,
  { open, send, snapshot, glance }: KnownFeed & { open(): void; send(command: FeedCommand): void },
): string {
  open()
  if (intent.type === 'refresh' || intent.type === 'set-goal') {
    send(intent)
    return intent.type === 'refresh'
      ? 'Asking the team for fresh ideas.'
      : `Setting the goal to "${intent.text}" and asking the team.`
  }
  const known = intent.type === 'open-ask' && (snapshot ?? glance)
  if (!known) return 'Element is open.'
  const first = known.cards.find(card => card.needsDecision)
  return `Element is open. ${waitingSentence(known.waitingOnYou)}${first ? ` First: ${cardPhrase(first)}.` : ''}`
}

export function feedIntentReply(intent: FeedIntent, line: string) {
  const next =
    intent.type === 'set-goal'
      ? { label: 'First moves', message: `What are the best first moves toward "${intent.text}"?` }
      : { label: 'What needs me', message: 'Which Element card needs my yes or no first, and why?' }
  return {
    text: intent.type === 'refresh' ? `${line} New cards land on Element.` : line,
    choices: [{ label: 'Show me Element', message: 'Open Element' }, next],
  }
}

/** For the Orb's prompt. */
export function describeFeedForOrb({ looking, ...known }: KnownFeed & { looking?: boolean }): string {
  const { sentences, cards } = accountOf(known)
  const start = [...(looking ? ['The person is looking at Element now.'] : []), ...sentences].join(' ')
  for (let shown = cards.length; shown > 0; shown--) {
    const account = `${start} Top cards: ${cards.slice(0, shown).map(cardPhrase).join('; ')}.`
    if (account.length <= LONGEST_ACCOUNT) return account
  }
  return start.slice(0, LONGEST_ACCOUNT)
}

function accountOf({ snapshot, glance }: KnownFeed): { sentences: string[]; cards: FeedCardSummary[] } {
  if (snapshot) {
    const { goal, waitingOnYou, cards } = snapshot
    const sentences = [goalSentence(goal), teamSentence(snapshot), waitingSentence(waitingOnYou)]
    return { sentences: cards.length > 0 ? sentences : [...sentences, 'No cards yet.'], cards }
  }
  if (!glance) return { sentences: ['Not read yet this session.'], cards: [] }
  if (glance.noTeam) return { sentences: ['This project has no team yet, so Element is empty.'], cards: [] }
  return {
    sentences: [goalSentence(glance.goal), waitingSentence(glance.waitingOnYou)],
    cards: glance.cards.slice(0, 3),
  }
}

const goalSentence = (goal: string | null) =>
  goal ? `Goal: "${compactInlineText(goal, 140)}".` : 'No goal set yet.'

function teamSentence({ awake, thinking }: FeedSnapshot): string {
  const names = awake
    .map(name => compactInlineText(name, 40))
    .filter(Boolean)
    .slice(0, 6)
  if (names.length > 0) return `Awake: ${names.join(', ')}, ${thinking ? 'thinking now' : 'not thinking'}.`
  return thinking ? 'The team is thinking now.' : 'Nobody on the team is awake.'
}

const waitingSentence = (cards: number) =>
  cards === 0
    ? 'Nothing waits for a yes or no.'
    : `${pluralize(cards, 'card waits', 'cards wait')} for a yes or no.`

const cardPhrase = ({ title, author, needsDecision, state }: FeedCardSummary) =>
  `"${compactInlineText(title)}" (${[compactInlineText(author, 40), needsDecision ? 'needs a yes or no' : state].filter(Boolean).join(', ')})`
