/** Ends what Codex is working on, and keeps its process if possible: helpers of the chat may still need it. */
import type { CodexProcess } from './codexProcesses'
import type { CodexTurn, CodexTurns } from './codexTurns'

const CONFIRM_TIMEOUT_MS = 3000
const NOT_CONFIRMED = 'Codex did not confirm the interruption. The turn may still be running.'

export interface CodexStopsNeeds {
  turns: CodexTurns
  stopCodex: (process: CodexProcess) => void
}

export function createCodexStops({ turns, stopCodex }: CodexStopsNeeds) {
  /** False when the process was ended. */
  function keepForHelpers(process: CodexProcess): boolean {
    const hasHelpers = process.activeHelperIds.size > 0
    if (hasHelpers) turns.lose(process)
    else stopCodex(process)
    return hasHelpers
  }

  return {
    /** False when Codex can't be asked: then only the end of its process stops the turn. */
    stopReply(turn: CodexTurn, pausesGoal: boolean): boolean {
      const { process } = turn
      if (!process) return false
      const { step, codexTurnId } = process.work
      const canBeAsked = (step === 'accepted' || step === 'answering') && codexTurnId !== undefined
      if (!canBeAsked && process.activeHelperIds.size === 0) return false
      if (turn.isStopping) return true

      turn.isStopping = true
      if (pausesGoal) pauseGoal(process)
      interruptStopped(process)
      setTimeout(() => {
        if (!turns.isOpen(turn)) return
        if (keepForHelpers(process)) turns.refuse(turn, NOT_CONFIRMED)
        else turns.stop(turn)
      }, CONFIRM_TIMEOUT_MS)
      return true
    },

    /** Ends work that goes on after the reply. */
    stopPursuit(process: CodexProcess): void {
      const { codexTurnId } = process.work
      pauseGoal(process)
      interrupt(process)
      setTimeout(() => {
        if (codexTurnId && process.work.codexTurnId === codexTurnId) keepForHelpers(process)
      }, CONFIRM_TIMEOUT_MS)
    },
  }
}

/** A stop may come before Codex lets anybody interrupt the turn; then it goes out as soon as Codex does. */
export function interruptStopped(process: CodexProcess): void {
  const { step, turn } = process.work
  if (step === 'answering' && turn?.isStopping) interrupt(process)
}

/** What Codex answers doesn't matter: it tells of the turn's end. */
export function interrupt({ rpc, codexThreadId: threadId, work }: CodexProcess): void {
  const turnId = work.codexTurnId
  if (turnId) rpc.request('turn/interrupt', { threadId, turnId }, CONFIRM_TIMEOUT_MS).catch(() => {})
}

/** Otherwise Codex would take it up again after its next reply. Older versions can't pause, and forget it sooner. */
function pauseGoal({ rpc, codexThreadId: threadId, work }: CodexProcess): void {
  const pause = { threadId, origin: 'user', status: 'paused' }
  if (work.hasGoal) rpc.request('thread/goal/set', pause, CONFIRM_TIMEOUT_MS).catch(() => {})
}
