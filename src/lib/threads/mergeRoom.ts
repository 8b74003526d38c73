/**
 * A window saves a member's room whole, from a copy that may be older than the stored one. Such a save must neither undo
 * a compaction nor drop the rows that the main process wrote meanwhile.
 */
import type { Message, Thread, ThreadSave } from '../../types'
import { isBackgroundDeskRow } from './memberRooms'

/** A row this young came while the person began a new chat: they haven't seen it yet. */
const MEMBER_DESK_FRESH_CARRY_MS = 120_000

export function mergeStoredMemberCompaction(
  stored: Thread,
  incoming: ThreadSave,
  { now = Date.now() } = {},
): ThreadSave {
  const merged = withStoredCompaction(stored, incoming)
  const held = new Set(merged.messages.map(({ id }) => id))
  const goesOn = stored.messages.some(
    message => message.id && held.has(message.id) && !isBackgroundDeskRow(message),
  )
  const isFresh = ({ createdAt }: Message) =>
    typeof createdAt === 'number' && now - createdAt <= MEMBER_DESK_FRESH_CARRY_MS
  const missed = stored.messages.filter(
    row => isBackgroundDeskRow(row) && !held.has(row.id) && (goesOn || isFresh(row)),
  )
  return { ...merged, messages: [...merged.messages, ...missed] }
}

function withStoredCompaction(stored: Thread, incoming: ThreadSave): ThreadSave {
  const { compressedBrief, compactedAt, compactedTurns, compactedArchiveId } = stored.nuvroContext ?? {}
  const context = incoming.nuvroContext
  if (!compressedBrief || compactedAt === context?.compactedAt) {
    const lacksLink = compactedArchiveId && !context?.compactedArchiveId
    return lacksLink ? { ...incoming, nuvroContext: { ...context, compactedArchiveId } } : incoming
  }
  return {
    ...incoming,
    sessionId: stored.sessionId ? incoming.sessionId : undefined,
    nuvroContext: { ...context, compressedBrief, compactedAt, compactedTurns, compactedArchiveId },
    messages: afterCut(stored.messages, incoming.messages),
  }
}

/** The compacted room with what the window has changed and added. A copy that lacks the room's end stays as it is. */
function afterCut(compacted: readonly Message[], shown: Message[]): Message[] {
  const shownById = new Map(shown.map(message => [message.id, message]))
  const lastId = compacted.at(-1)?.id
  if (!lastId || !shownById.has(lastId)) return shown
  const stayed = new Set(compacted.map(({ id }) => id))
  const added = shown.slice(shown.findIndex(({ id }) => stayed.has(id))).filter(({ id }) => !stayed.has(id))
  // The stored copy of a reply may be the empty one from the start of its turn.
  return [...compacted.map(message => (message.id && shownById.get(message.id)) || message), ...added]
}
