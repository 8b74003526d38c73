import type { Message, Thread } from '../../types'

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

export const ENGINE_CHOICE = [
  'backend',
  'codexModel',
  'claudeModel',
  'cursorModel',
  'devinModel',
  'antigravityModel',
] as const satisfies (keyof Thread)[]

export const hasOtherEngine = (stored: Thread | null, incoming: Thread): boolean =>
  ENGINE_CHOICE.some(field => stored?.[field] !== incoming[field])
