/**
 * Replies that the engine offers as buttons. A button shows its label alone, but a press sends the message as the person's
 * own words, and those permit a push or an act outside the workspace.
 */
import type { ServerTurnOption } from '../../../types'
import { hasText, listOf, recordOf } from '../../base/json/fields'
import { inReadingOrder } from '../../base/text/plainText'
import { nuvro2MessageAuthorizesWork } from '../context/workContinuation'
import { nuvro2ExternalActionIntent } from '../routing/turnIntents'

/** What a bare yes would answer, at worst. */
const OFFER = [{ role: 'assistant', content: 'Shall I push it?' }] as const

const PERMITS = [nuvro2ExternalActionIntent, (words: string) => nuvro2MessageAuthorizesWork(words, OFFER)]

/** Where a message permits what its label doesn't, the person reads it before it goes. */
export const offeredReplies = (options: unknown): ServerTurnOption[] =>
  listOf<ServerTurnOption>(options)
    .filter(option => hasText(recordOf(option).label) && hasText(recordOf(option).message))
    .map(tellUnseenPermission)

function tellUnseenPermission(option: ServerTurnOption): ServerTurnOption {
  const { label, message, confirm } = option
  if (!PERMITS.some(permits => permits(message) && !permits(label))) return option
  const told = `This says for you: “${inReadingOrder(message)}”`
  return { ...option, confirm: [confirm, told].filter(Boolean).join(' ') }
}
