import type { Message } from '../../../types'
import type { Chats } from '../../chat/model'

/** Each write saves the chat, and words come many times a second. */
const PAUSE_MS = 250

/** Puts spoken messages into their chat, each in place of its earlier copy. */
export function createTranscriptWriter(
  chats: Pick<Chats, 'editMessages'>,
  { projectId, threadId }: { projectId: string; threadId: string },
  onFailure: (error: unknown) => void,
): (message: Message) => void {
  const waiting = new Map<string, Message>()
  let isWriting = false

  function withWaiting(messages: Message[]): Message[] {
    const renewed = messages.map(message => waiting.get(message.id) ?? message)
    const added = [...waiting.values()].filter(message => !renewed.includes(message))
    waiting.clear()
    return [...renewed, ...added]
  }

  async function write(): Promise<void> {
    isWriting = true
    try {
      while (waiting.size > 0) {
        await chats.editMessages(projectId, threadId, withWaiting)
        await new Promise(resolve => setTimeout(resolve, PAUSE_MS))
      }
    } catch (error) {
      onFailure(error)
    }
    isWriting = false
  }

  return message => {
    waiting.set(message.id, message)
    if (!isWriting) void write()
  }
}
