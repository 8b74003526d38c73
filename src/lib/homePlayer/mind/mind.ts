/**
 * A private notebook in which a model turns each idea into a card, learns from the votes on them, and talks about them.
 * Its files only grow. It opens no connection and logs nothing.
 */
import { randomUUID } from 'node:crypto'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { MindIdea } from '../../../types'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { hasText, textOf } from '../../base/json/fields'
import type { ModelMessage } from '../helper/protocol'
import { cardOf, objectInReply } from './card'
import { isMindId } from './mindId'
import { appendRows, checkPrivateFile, preparePrivateFolder, readRows } from './privateFiles'
import {
  cardMessages,
  chatMessages,
  type Judged,
  REPLY_TOKENS,
  similarCards,
  spokenMessages,
  type Vote,
} from './prompts'

interface Listener {
  onText?: (piece: string) => void
}

export type ModelTurn = (
  messages: ModelMessage[],
  options: Listener & { maxTokens: number },
) => Promise<string>

export interface MindOptions {
  dir: string
  generate: ModelTurn
  /** Like `generate`, but also reports each piece of the reply as it arrives. */
  stream?: ModelTurn
  now?: () => number
}

export type Mind = Awaited<ReturnType<typeof createMind>>

export async function createMind({ dir, generate, stream = generate, now = Date.now }: MindOptions) {
  if (!dir || !generate) throw new Error('Mind requires a private dir and a local generate function.')
  const [cardsFile, votesFile, chats] = [
    join(dir, 'cards.jsonl'),
    join(dir, 'votes.jsonl'),
    join(dir, 'chats'),
  ]
  const cards = new Map<string, MindIdea>()
  /** By card id, in the order of the latest votes. */
  const judged = new Map<string, Judged>()
  // The model takes one request at a time; votes don't wait for it.
  const queue = createKeyedQueue<'model' | 'votes'>()
  let isClosed = false

  await preparePrivateFolder(dir)
  await preparePrivateFolder(chats)
  for (const row of await readRows(cardsFile)) {
    const { id, at, said } = row
    if (!isMindId(id) || cards.has(id) || typeof said !== 'string') continue
    cards.set(
      id,
      cardOf({ id, at: at as number, said }, row, link => cards.has(link)),
    )
  }
  for (const { id, vote } of await readRows(votesFile)) {
    const card = cards.get(textOf(id))
    if (card && isVote(vote)) noteVote(card, vote)
  }
  for (const name of await readdir(chats))
    if (isMindId(/^(.*)\.jsonl$/.exec(name)?.[1])) await checkPrivateFile(join(chats, name))

  function noteVote(card: MindIdea, vote: Vote): void {
    judged.delete(card.id)
    judged.set(card.id, { card, vote })
  }

  function cardWith(id: string): MindIdea {
    const card = cards.get(id)
    if (!card) throw new Error('Mind card not found.')
    return card
  }

  function demandOpen(): void {
    if (isClosed) throw new Error('Mind is closed.')
  }

  async function makeCard(said: string): Promise<MindIdea> {
    const similar = similarCards(said, [...cards.values()])
    const messages = cardMessages(said, similar, [...judged.values()])
    // Without a reply, the idea becomes a plain card.
    const reply = await generate(messages, { maxTokens: REPLY_TOKENS.card }).catch(() => '')
    const card = cardOf({ id: randomUUID(), at: now(), said }, objectInReply(reply), link =>
      similar.some(({ id }) => id === link),
    )
    await appendRows(cardsFile, [card])
    cards.set(card.id, card)
    return structuredClone(card)
  }

  async function chatAbout(card: MindIdea, question: string, { onText }: Listener): Promise<string> {
    const file = join(chats, `${card.id}.jsonl`)
    const history = (await readRows(file)).flatMap(({ role, content }): ModelMessage[] =>
      (role === 'user' || role === 'assistant') && typeof content === 'string' ? [{ role, content }] : [],
    )
    const asked = { role: 'user', content: question } as const
    let streamed = ''
    const reply = await stream(chatMessages(card, [...history, asked]), {
      maxTokens: REPLY_TOKENS.chat,
      onText(piece) {
        streamed += piece
        onText?.(piece)
      },
    })
    const answer = [reply, streamed].find(hasText)
    if (!answer) throw new Error('Olni could not answer. Try again.')
    if (!streamed) onText?.(answer)
    await appendRows(file, [
      { ...asked, at: now() },
      { role: 'assistant', content: answer, at: now() },
    ])
    return answer
  }

  return {
    cards: (): MindIdea[] => structuredClone([...cards.values()]),

    async addIdea(said: string): Promise<MindIdea> {
      demandOpen()
      if (!hasText(said)) throw new Error('Say an idea first.')
      return queue('model', () => makeCard(said))
    },

    async vote(id: string, vote: Vote) {
      demandOpen()
      const card = cardWith(id)
      if (!isVote(vote)) throw new Error('Choose keep or pass.')
      const row = { id, vote, at: now(), confidence: card.confidence }
      await queue('votes', () => appendRows(votesFile, [row]))
      noteVote(card, vote)
      return row
    },

    async ask(id: string, question: string, listener: Listener = {}): Promise<string> {
      demandOpen()
      if (!hasText(question)) throw new Error('Ask a question first.')
      return queue('model', () => chatAbout(cardWith(id), question, listener))
    },

    /** An answer to be spoken. Neither it nor the question is saved here. */
    async answer(prompt: string, { onText }: Listener = {}): Promise<string> {
      demandOpen()
      return queue('model', () => stream(spokenMessages(prompt), { maxTokens: REPLY_TOKENS.spoken, onText }))
    },

    /** Accepts no more work, and settles when the accepted work is done. */
    async close(): Promise<void> {
      isClosed = true
      await Promise.all([queue('model', () => {}), queue('votes', () => {})])
    },
  }
}

const isVote = (value: unknown): value is Vote => value === 'keep' || value === 'pass'
