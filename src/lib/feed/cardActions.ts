/** What the person does to cards besides deciding. The source's answers are passed on as they come. */
import { type Fields, hasText, listOf, oneOf, trimmedTextOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { collapseSpaces } from '../base/text/plainText'
import {
  answered,
  DID_NOT_WORK,
  type FeedAnswer,
  failed,
  NO_MESSAGE,
  NO_WORDS,
  NOT_READY,
  statusOf,
  tooLong,
} from './answers'
import { cardRoute, post } from './business/backendCall'
import type { Heartbeat } from './heartbeat'
import { messageText, REPLY_MAX, safeCardId, safeChoice, safeReplyId } from './inputs'
import { type Operation, type OperationNeeds, plainRead } from './operation'
import { REACTIONS } from './view/records'

const MAX_PASS_BATCH = 50

export function createCardActions(needs: OperationNeeds, heartbeat: Heartbeat) {
  const { tool, remote, element, now, logTelemetry } = needs

  return {
    async pass(source, { cardIds, sessionId }) {
      const ids = batchOf(cardIds)
      if (ids.length === 0) return failed(400)
      if (source.kind === 'local') return tool.run(source, 'pass', { words: ids })
      return remote(
        source,
        '/cards/pass',
        post({ card_ids: ids, session_id: trimmedTextOf(sessionId) || undefined }),
      )
    },

    async dismiss(source, { cardIds, undo }) {
      const words = batchOf(cardIds)
      if (words.length === 0) return failed(400)
      return tool.runIfAble(source, 'dismiss', { flags: [undo === true && '--undo'], words })
    },

    async react(source, { cardId, emoji }) {
      const id = safeCardId(cardId)
      if (!id || !oneOf(REACTIONS, emoji)) return failed(400)
      return source.kind === 'local' ? tool.run(source, 'react', { words: [id, String(emoji)] }) : NOT_READY
    },

    reply: counted('feed_replied', async (source, asked) => {
      heartbeat.endQuiet(source)
      const [id, text] = [safeCardId(asked.cardId), trimmedTextOf(asked.text)]
      if (!id || !text) return NO_WORDS
      if (source.kind === 'cloud') return element.reply(source, id, text)
      const limit = text.length > REPLY_MAX ? (await tool.abilities(source)).replyMax : REPLY_MAX
      return tool.run(source, 'reply', { words: [id, text.slice(0, limit)] })
    }),

    async replies(source, { cardId }) {
      const id = safeCardId(cardId)
      if (!id) return failed(400)
      if (source.kind === 'cloud') return element.replies(source, id)
      if (!(await tool.ableTo('replies', source))) return NOT_READY
      const answer = await tool.read(source, 'replies', { words: [id] })
      if (!answer.ok) return answer
      const { replies } = answer.data
      return Array.isArray(replies)
        ? answered({ ...answer.data, replies: replies.filter(readReply) })
        : NOT_READY
    },

    say: counted('feed_posted', async (source, asked) => {
      heartbeat.endQuiet(source)
      const text = collapseSpaces(asked.text)
      if (!text) return NO_WORDS
      if (source.kind === 'cloud') return element.say(source, text)
      const limit = text.length > REPLY_MAX ? (await tool.abilities(source)).postMax : REPLY_MAX
      if (text.length > limit) return tooLong('post', limit)
      return tool.run(source, 'say', { flags: [text.endsWith('?') && '--ask'], words: [text] })
    }),

    async discuss(source, { cardId, retry }) {
      const id = safeCardId(cardId)
      if (!id) return failed(400)
      return tool.runIfAble(source, 'discuss', { flags: [retry === true && '--retry'], words: [id] })
    },

    async work(source, asked) {
      const [id, replyId] = [safeCardId(asked.cardId), safeReplyId(asked.replyId)]
      if (!id || !replyId) return failed(400)
      if (source.kind === 'cloud') return element.work(source, id, replyId)
      return tool.runIfAble(source, 'work', {
        flags: ['--reply', replyId, asked.retry === true && '--retry'],
        words: [id],
      })
    },

    clear: counted('feed_cleared', async (source, { confirmed }) => {
      if (source.kind === 'local' && confirmed !== true) return failed(400, 'Confirm before clearing.')
      const answer = await tool.runIfAble(source, 'clear', { flags: ['--confirm'] })
      if (answer.ok) heartbeat.keepQuiet(source)
      return answer
    }),

    async messages(source, { cardId }) {
      const id = safeCardId(cardId)
      if (!id) return failed(400, 'That card has no conversation.')
      if (source.kind === 'local') return tool.read(source, 'messages', { words: [id] })
      return remote(source, cardRoute(id, 'messages'))
    },

    async send(source, asked) {
      const talk = readTalk(asked)
      if (!talk) return NO_MESSAGE
      if (source.kind === 'local') return tool.run(source, 'talk', talk.command)
      return remote(source, cardRoute(talk.cardId, 'messages'), post({ text: talk.text, ...keyOf(asked) }))
    },

    more: (source, asked) =>
      source.kind === 'local' ? tool.run(source, 'more') : remote(source, '/ideas/more', post(keyOf(asked))),

    notes: plainRead(needs, 'notes'),

    async forgetNote(source, asked) {
      const id = safeChoice(asked.id)
      if (!id) return failed(400)
      if (source.kind === 'local') return tool.run(source, 'notes', { words: ['forget', id] })
      return remote(source, `/notes/${encodeURIComponent(id)}`, { method: 'DELETE' })
    },
  } satisfies Record<string, Operation>

  function counted(kind: string, operation: Operation): Operation {
    return async (source, asked) => {
      const startedAt = now()
      let answer: FeedAnswer<object> = DID_NOT_WORK
      try {
        answer = await operation(source, asked)
        return answer
      } finally {
        const ms = Math.max(0, now() - startedAt)
        logTelemetry(kind, { local: source.kind === 'local', ok: answer.ok, status: statusOf(answer), ms })
      }
    }
  }
}

/** A turn in a card's conversation. A tapped choice goes to the tool alone, without the words. */
export function readTalk(asked: Fields) {
  const [cardId, text, choice] = [safeCardId(asked.cardId), messageText(asked.text), safeChoice(asked.choose)]
  if (!cardId || (!text && !choice)) return null
  const command = choice ? { flags: ['--choose', choice], words: [cardId] } : { words: [cardId, text] }
  return { cardId, text, command }
}

export const readReply = (value: unknown): Fields | null =>
  isRecord(value) && hasText(value.id) && hasText(value.text) ? value : null

const batchOf = (cardIds: unknown) =>
  [...new Set(listOf(cardIds).map(safeCardId).filter(Boolean))].slice(0, MAX_PASS_BATCH)

const keyOf = ({ key }: Fields) => ({ idempotency_key: trimmedTextOf(key) || undefined })
