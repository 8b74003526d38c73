/** The chat turns on Codex that aren't over yet, and their ends. A turn that is over leaves its process to the next one. */

import { STOPPED_BY_USER } from '../../chat/sharedTexts'
import type { TurnReply } from '../../chat/turnReply'
import { errorDetailOf, formatLocalEngineError } from '../localEngineError'
import type { CodexProcess } from './codexProcesses'
import type { HelperWatch } from './helperWatch'
import type { CodexTurnEnd } from './notifications'

export interface CodexTurn {
  readonly reply: TurnReply
  readonly projectId?: string
  /** Not there while it is being prepared. */
  process?: CodexProcess
  /** Codex has got the message. What it tells before belongs to an earlier turn, or to none of ours. */
  isAsked?: true
  /** Some of the answer has been told. */
  hasSpoken?: true
  /** Codex's own name for the turn. */
  id?: string
  /** The person wants it to end, and Codex will be told so or has been. */
  interrupt?: 'wanted' | 'sent'
  helpers?: HelperWatch
}

export type CodexTurns = ReturnType<typeof createCodexTurns>

export function createCodexTurns() {
  /** By the request id of the window. */
  const turns = new Map<string, CodexTurn>()

  const isOpen = (turn: CodexTurn) => turns.get(turn.reply.requestId) === turn

  function close({ reply, process, helpers }: CodexTurn): void {
    turns.delete(reply.requestId)
    helpers?.stop()
    if (!process) return
    process.turn = null
    process.approvals.cancelAll()
    process.rest()
  }

  /** The person reads one plain line; what Codex said goes to the log. */
  function fail(turn: CodexTurn, error: unknown, facts: { exitCode?: number | null } = {}): void {
    close(turn)
    const errorDetail = errorDetailOf(error)
    // Who has stopped it needn't hear how it would have failed.
    if (turn.interrupt) turn.reply.stopped()
    else turn.reply.fail(formatLocalEngineError('codex', error), { errorDetail, ...facts })
  }

  return {
    open(reply: TurnReply, projectId?: string): CodexTurn {
      const turn: CodexTurn = { reply, projectId }
      turns.set(reply.requestId, turn)
      return turn
    },

    find: (requestId: string): CodexTurn | undefined => turns.get(requestId),
    isOpen,

    /** Waits for a step of the turn. The person may have stopped the turn meanwhile: then it fails, and nothing follows. */
    async during<Result>(turn: CodexTurn, step: Promise<Result>): Promise<Result> {
      const result = await step
      if (!isOpen(turn)) throw new Error('The turn is over.')
      return result
    },

    /** Codex has told how it ended. */
    finish(turn: CodexTurn, { how, reason, result }: CodexTurnEnd): void {
      if (how === 'failed') {
        fail(turn, reason)
        return
      }
      const isStopped = how === 'interrupted' && turn.interrupt
      turn.reply.tell(isStopped ? { ...result, result: STOPPED_BY_USER } : result)
      close(turn)
      turn.reply.end({ ok: true })
    },

    fail,

    /** It never came to Codex. */
    refuse(turn: CodexTurn, error: string, facts?: { busy?: boolean; workspace?: string }): void {
      close(turn)
      turn.reply.fail(error, facts)
    },

    /** It was stopped, and nobody waits for Codex to say so. */
    stop(turn: CodexTurn): void {
      close(turn)
      turn.reply.stopped()
    },
  }
}
