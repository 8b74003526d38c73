import { sleep } from '../../../lib/base/async/sleep'
import type { Message } from '../../../types'
import type { Chats } from '../../chat/model'
import { plainSentence } from './spokenCommands'

/** Each write saves the chat, and words come many times a second. */
const PAUSE_MS = 250
/** A transcript and the turn that it led to come within this of each other, in either order. */
const SAME_REQUEST_MS = 15_000

/**
 * Puts spoken messages into their chat, each in place of its earlier copy. Without a message it only looks for a
 * request that has become a turn meanwhile.
 */
export function createTranscriptWriter(
  chats: Pick<Chats, 'editMessages'>,
  { projectId, threadId }: { projectId: string; threadId: string },
  onFailure: (error: unknown) => void,
): (message?: Message) => void {
  const waiting = new Map<string, Message>()
  let isWriting = false
  let isDue = false

  function withWaiting(messages: Message[]): Message[] {
    const renewed = messages.map(message => waiting.get(message.id) ?? message)
    const added = [...waiting.values()].filter(message => !renewed.includes(message))
    waiting.clear()
    return withoutRepeatedRequests([...renewed, ...added])
  }

  async function write(): Promise<void> {
    isWriting = true
    try {
      while (isDue) {
        isDue = false
        await chats.editMessages(projectId, threadId, withWaiting, { namesChat: true })
        await sleep(PAUSE_MS)
      }
    } catch (error) {
      onFailure(error)
    }
    isWriting = false
  }

  return message => {
    if (message) waiting.set(message.id, message)
    isDue = true
    if (!isWriting) void write()
  }
}

/** A request that became a turn word for word stands in the chat once, as the turn's question. */
function withoutRepeatedRequests(messages: Message[]): Message[] {
  const said = messages.filter(({ role, origin }) => role === 'user' && origin === 'voice')
  const questions = said.filter(({ meta }) => !meta?.voiceTranscript)
  const isRepeated = ({ meta, createdAt, text = '' }: Message) =>
    meta?.voiceTranscript &&
    questions.some(
      question =>
        Math.abs(Number(question.createdAt) - Number(createdAt)) < SAME_REQUEST_MS &&
        plainSentence(question.text ?? '') === plainSentence(text),
    )
  const repeated = said.filter(isRepeated)
  return messages.filter(message => !repeated.includes(message))
}
