/** Ends a turn and keeps its process, which may serve helpers of the chat that are to go on. */
import type { CodexTurn } from './codexTurns'

const CONFIRM_TIMEOUT_MS = 3000
const NOT_CONFIRMED = 'Codex did not confirm the interruption. The turn may still be running.'

/** False when Codex can't be asked: then only the end of its process stops the turn. */
export function interruptCodexReply(turn: CodexTurn): boolean {
  if (!turn.id) {
    const hasHelpers = Boolean(turn.process?.activeHelperIds.size)
    if (hasHelpers) turn.interrupt = 'wanted'
    return hasHelpers
  }
  if (!turn.interrupt) sendInterrupt(turn)
  return true
}

/** Codex has named the turn, or begun with it: a stop that came too early can reach it now. */
export function sendWantedInterrupt(turn: CodexTurn): void {
  if (turn.interrupt === 'wanted') sendInterrupt(turn)
}

async function sendInterrupt(turn: CodexTurn): Promise<void> {
  const { id, process } = turn
  const isAtWork = () => process?.activeTurnId === id
  const wasAtWork = isAtWork()
  turn.interrupt = 'sent'
  try {
    const running = { threadId: process?.codexThreadId, turnId: id }
    await process?.rpc.request('turn/interrupt', running, CONFIRM_TIMEOUT_MS)
  } catch {
    if (process?.turn !== turn) return
    if (wasAtWork) {
      turn.interrupt = undefined
      turn.reply.fail(NOT_CONFIRMED)
    } else {
      // Codex names a turn some moments before it lets anybody interrupt it.
      turn.interrupt = 'wanted'
      if (isAtWork()) sendInterrupt(turn)
    }
  }
}
