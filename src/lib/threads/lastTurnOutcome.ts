import type { Message, ThreadSummary } from '../../types'

const ENDED: readonly unknown[] = ['needs_you', 'failed', 'done', 'stopped']

/**
 * What the last finished turn leaves to the person, if anything. Rows without an outcome tell nothing; a newer
 * message of the person's own means that they have seen to it.
 */
export function lastTurnOutcome(messages: readonly Message[]): ThreadSummary['lastTurn'] | null {
  const last = messages.findLast(message => message?.role === 'user' || ENDED.includes(message?.turnOutcome))
  if (last?.role === 'user') return null
  return last?.turnOutcome === 'needs_you' || last?.turnOutcome === 'failed' ? last.turnOutcome : null
}
