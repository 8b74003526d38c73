import type { NuvroContext } from '../../types'

export interface CompactionNotice {
  droppedTurns: number
  compactedAt: string
  compactedAtLabel: string
  /** What the room remembers of them. */
  brief: string
  /** Where the messages can still be read. */
  earlier?: { projectId: string; threadId: string; compactedAt: string }
}

/** Tells that a room's older messages were folded into a brief; nothing when none were. */
export function compactionNotice(
  context: NuvroContext | undefined,
  { projectId, threadId }: { projectId?: string; threadId?: string },
): CompactionNotice | undefined {
  const droppedTurns = Math.max(0, Math.floor(Number(context?.compactedTurns) || 0))
  if (!context || droppedTurns === 0) return undefined
  const compactedAt = context.compactedAt?.trim() ?? ''
  return {
    droppedTurns,
    compactedAt,
    compactedAtLabel: timeLabel(compactedAt),
    brief: context.compressedBrief?.trim() ?? '',
    ...(context.compactedArchiveId &&
      projectId &&
      threadId && { earlier: { projectId, threadId, compactedAt } }),
  }
}

function timeLabel(time: string): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return ''
  return date.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })
}
