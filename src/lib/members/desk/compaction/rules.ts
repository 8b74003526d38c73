/** When a member's room is too long, and what is left of it once its older messages have moved out. */
import type { Message, Thread } from '../../../../types'
import { isHomePlayerThread } from '../../../homePlayer/homePlayerThread'

const MESSAGE_LIMIT = 150
/** Counts only messages that can be moved: long ones that stay would make the room due at every reply. */
const HEAD_SIZE_LIMIT = 200 * 1024
const TAIL_MESSAGE_COUNT = 40

/** Only between turns, and only when there is something to move. */
export const isDueForCompaction = (thread: Thread): boolean =>
  memberThreadSaveCompleted(thread) && !isHomePlayerThread(thread) && shouldCompact(thread)

const memberThreadSaveCompleted = ({ nuvroContext, messages }: Thread) =>
  Boolean(nuvroContext?.teamMember) && !messages.at(-1)?.pending

const shouldCompact = (thread: Thread) =>
  thread.messages.length > MESSAGE_LIMIT ||
  Buffer.byteLength(JSON.stringify(splitForCompaction(thread).head)) > HEAD_SIZE_LIMIT

export const splitForCompaction = ({ messages }: Thread): { head: Message[]; tail: Message[] } => ({
  head: messages.slice(0, -TAIL_MESSAGE_COUNT),
  tail: messages.slice(-TAIL_MESSAGE_COUNT),
})

/** The session goes too: the next turn begins a fresh one, which reads the brief. */
export function applyCompaction(
  { sessionId: _, ...thread }: Thread,
  brief: string,
  compactedAt: string,
  { archiveId }: { archiveId: string },
): Thread {
  if (!compactedAt) throw new Error('compactedAt is required')
  if (!archiveId) throw new Error('archiveId is required: earlier messages need a kept copy first')
  const { head, tail } = splitForCompaction(thread)
  const nuvroContext = {
    ...thread.nuvroContext,
    compressedBrief: brief.trim(),
    compactedAt,
    compactedTurns: (Number(thread.nuvroContext?.compactedTurns) || 0) + head.length,
    compactedArchiveId: archiveId,
  }
  return { ...thread, messages: tail, nuvroContext }
}
