/**
 * A chat goes to a window in parts: a long one as a whole would hold up everybody else who waits for the main process.
 * Both ends are here.
 */
import type { Message, Thread, ThreadPart } from '../../types'

/** In characters of JSON. */
const PART_LENGTH = 2 ** 19
/** A window that asks for an older rest begins anew. */
const MOST_RESTS = 64

interface Rest {
  thread: Thread
  /** How many messages have been sent. */
  sent: number
  finish: () => void
}

/** For the main process. `finish` is called with the last part. */
export function createChatSender() {
  const rests = new Map<number, Rest>()
  let lastId = 0

  function partOf({ thread, sent, finish }: Rest): ThreadPart {
    const { messages } = thread
    let end = sent
    for (let length = 0; end < messages.length && length < PART_LENGTH; end++)
      length += JSON.stringify(messages[end]).length
    const part = { ...thread, messages: messages.slice(sent, end) }
    if (end === messages.length) {
      finish()
      return part
    }
    rests.set(++lastId, { thread, sent: end, finish })
    if (rests.size > MOST_RESTS) rests.delete(rests.keys().next().value!)
    return { ...part, restId: lastId }
  }

  return {
    begin: (thread: Thread, finish: () => void): ThreadPart => partOf({ thread, sent: 0, finish }),

    /** Null for a rest that isn't kept any more. */
    goOn(restId: number): ThreadPart | null {
      const rest = rests.get(restId)
      rests.delete(restId)
      return rest ? partOf(rest) : null
    },
  }
}

/** For a window: answers the whole chat. */
export async function receiveChat(
  ask: (restId?: number) => Promise<ThreadPart | null | undefined>,
): Promise<Thread | null> {
  const messages: Message[] = []
  let part = await ask()
  while (part?.restId) {
    messages.push(...part.messages)
    part = await ask(part.restId)
    if (!part) return receiveChat(ask)
  }
  return part ? { ...part, messages: [...messages, ...part.messages] } : null
}
