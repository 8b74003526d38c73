/**
 * Replies that the engine offers as buttons. A button shows its label alone, but a press sends the message as the person's
 * own words, and those permit a push or an act outside the workspace.
 */
import type { ServerTurnOption } from '../../../types'
import { nuvro2MessageAuthorizesWork } from '../context/workContinuation'
import { nuvro2ExternalActionIntent } from '../routing/turnIntents'

/** Stands before the reply, so that a bare "yes" counts as consent to a push. */
const OFFER = [{ role: 'assistant', content: 'Shall I push it?' }] as const

const PERMITS = [nuvro2ExternalActionIntent, (words: string) => nuvro2MessageAuthorizesWork(words, OFFER)]

/** Where the message permits what the label doesn't, the person reads it before it goes. */
export function tellUnseenPermission(option: ServerTurnOption): ServerTurnOption {
  const { label, message, confirm } = option
  if (!PERMITS.some(permits => permits(message) && !permits(label))) return option
  return { ...option, confirm: [confirm, `This says for you: “${message}”`].filter(Boolean).join(' ') }
}
