import { useCallback, useState } from 'react'
import type { Message } from '../../../types'

/** A message on its way into the chat. */
export interface SendFeedback {
  /** The chat that the message has created. */
  moveTo(scope: string): void
  finish(): void
}

interface Entry {
  scope: string
  before: string | undefined
  token: symbol
}

/**
 * Whether a message from this chat is still on its way: until the chat's newest message of the person's is another one
 * than `before`, or the sending is over.
 */
export function useChatSendFeedback(scope: string, before: string | undefined) {
  const [entries, setEntries] = useState<readonly Entry[]>([])
  const begin = useCallback((): SendFeedback => {
    const token = Symbol('sending')
    setEntries(known => [...known, { scope, before, token }])
    return {
      moveTo: scope =>
        setEntries(known => known.map(entry => (entry.token === token ? { ...entry, scope } : entry))),
      finish: () => setEntries(known => known.filter(entry => entry.token !== token)),
    }
  }, [scope, before])
  return { waiting: entries.some(entry => entry.scope === scope && entry.before === before), begin }
}

export const lastUserMessageId = (messages: readonly Message[] | undefined): string | undefined =>
  messages?.findLast(({ role }) => role === 'user')?.id
