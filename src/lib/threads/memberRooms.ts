import type { Message, Thread, ThreadSave, ThreadSummary } from '../../types'
import { MODEL_FIELDS } from '../chat/engineModels'

/** How the ids of the rows begin that the main process writes for a member. */
export const RUN_CARD = 'member_operate_stream_'
export const TICK_ROW = 'm_member_tick_'
export const INBOX_ROW = 'm_member_chat_inbox_'

/** They end no turn. */
const MEMBER_ROWS = [RUN_CARD, TICK_ROW]

export const isBackgroundDeskRow = ({ id }: Message): boolean =>
  [TICK_ROW, INBOX_ROW].some(row => id?.startsWith(row))

/**
 * A window greets in a room before it has loaded it. Saving that greeting must not empty a room that already has
 * a history.
 */
export function isGreetingOnlyThreadShrink(stored: Thread | null, incoming: Thread): boolean {
  const { messages } = incoming
  return messages.length > 0 && (stored?.messages.length ?? 0) > messages.length && messages.every(isGreeting)
}

const isGreeting = ({ role, text }: Message) =>
  role === 'assistant' && /^Hi(?: [^.]+)?\. I'm Nuvro\.$/.test(text?.trim() ?? '')

/** Whether this save is the first to hold a finished reply. */
export function hasNewCompletedTurn(stored: Thread | null, incoming: Thread): boolean {
  const ended = new Set(stored?.messages.filter(message => !message?.pending).map(message => message?.id))
  return incoming.messages.some(
    ({ id, role, pending }) =>
      id &&
      role === 'assistant' &&
      !pending &&
      !ended.has(id) &&
      !MEMBER_ROWS.some(row => id.startsWith(row)),
  )
}

export const ENGINE_CHOICE = ['backend', ...MODEL_FIELDS] as const

export const hasOtherEngine = (stored: Thread | null, incoming: Thread): boolean =>
  ENGINE_CHOICE.some(field => stored?.[field] !== incoming[field])

/** Every chat that goes where the member goes: its desk, those beside it, and earlier conversations. */
export const isChatOfMember = (
  { id, nuvroContext: context }: Pick<ThreadSummary, 'id' | 'nuvroContext'>,
  slug: string,
): boolean => context?.teamMember === slug || context?.keptFromMember === slug || id.endsWith(`_team_${slug}`)

/** Only the main process puts a chat into a member's archive and takes it out: a late save of a window leaves it there. */
export const keepArchived = (stored: Thread | null, next: ThreadSave): ThreadSave => {
  if (!stored) return next
  const { memberArchiveId, memberPreviousArchivedAt, archivedAt } = stored
  return { ...next, memberArchiveId, memberPreviousArchivedAt, ...(memberArchiveId && { archivedAt }) }
}
