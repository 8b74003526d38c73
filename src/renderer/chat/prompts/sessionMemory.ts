/**
 * What the engines' sessions have heard. Every engine keeps its own session of a chat, and may be asked again after
 * others were. It is then told what it has missed, and nothing twice. Kept beyond a restart, as the sessions are; where
 * it is lost, a session is told everything once more.
 */
import { listOf, recordOf, textOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import type { Backend, Message } from '../../../types'
import type { Block } from './promptText'

const KEY = 'tarquen:engine-sessions'
const MOST_SESSIONS = 200

/** An engine sums a long session up by itself, and may lose who it is. So it is told again after so many answers. */
const FADES_AFTER = 50

export interface HeardSession {
  id: string
  /** The digests of the blocks that it was given, by what they are about. */
  told: Record<string, string>
  /**
   * The last message of the chat that it knows. Empty when it knows none; missing for a session of which only the saved
   * chat tells.
   */
  lastMessageId?: string
  /** Its answers since it was told everything. */
  answers?: number
}

export interface SessionStorage {
  read(key: string): string | null
  write(key: string, value: string): void
}

export function createSessionMemory(storage: SessionStorage) {
  /** The newest last. Other windows write, too. */
  const read = () =>
    new Map<string, HeardSession>(
      listOf(jsonOf(storage.read(KEY) ?? '')).map(entry => {
        const [key, session] = listOf(entry)
        const { id, told, lastMessageId, answers } = recordOf(session)
        const heard = {
          id: textOf(id),
          told: recordOf(told) as HeardSession['told'],
          lastMessageId: textOf(lastMessageId),
          answers: Number(answers) || 0,
        }
        return [textOf(key), heard]
      }),
    )
  const keyOf = (threadId: string, backend: Backend) => `${threadId} ${backend}`

  return {
    /** `current` is the session that the chat names. Without one, the engine may have been asked before another was. */
    find(
      { threadId, history }: { threadId: string; history: readonly Message[] },
      backend: Backend,
      current?: string | null,
    ): HeardSession | undefined {
      const known = read().get(keyOf(threadId, backend))
      if (current) return known?.id === current ? known : { id: current, told: {} }
      // A desk begins new conversations under the same id.
      return history.some(({ id }) => id === known?.lastMessageId) ? known : undefined
    },

    forget(threadId: string, backend: Backend): void {
      const sessions = read()
      if (sessions.delete(keyOf(threadId, backend))) storage.write(KEY, JSON.stringify([...sessions]))
    },

    note(threadId: string, backend: Backend, session: HeardSession): void {
      const sessions = read()
      const key = keyOf(threadId, backend)
      const answers = (session.answers ?? 0) + 1
      sessions.delete(key)
      sessions.set(
        key,
        answers < FADES_AFTER ? { ...session, answers } : { ...session, told: {}, answers: 0 },
      )
      storage.write(KEY, JSON.stringify([...sessions].slice(-MOST_SESSIONS)))
    },
  }
}

export const isNewTo = ({ told }: HeardSession, { about, text }: Block): boolean =>
  told[about] !== digestOf(text)

export const toldBy = (blocks: readonly Block[]): HeardSession['told'] =>
  Object.fromEntries(blocks.map(({ about, text }) => [about, digestOf(text)]))

/** What was said in the chat without the session. */
export function missedBy({ lastMessageId }: HeardSession, history: readonly Message[]): Message[] {
  if (lastMessageId === '') return [...history]
  const index = history.findIndex(({ id }) => id === lastMessageId)
  return index < 0 ? [] : history.slice(index + 1)
}

/** Tells two versions of a text apart; nobody would forge one. */
function digestOf(text: string): string {
  let hash = 0
  for (let index = 0; index < text.length; index++) hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0
  return `${text.length.toString(36)}.${(hash >>> 0).toString(36)}`
}
