/**
 * The chat turns on Codex that aren't over yet, and what each Codex process does for its chat. Both change here alone:
 * whoever wants to know whether Codex is at work asks for the process's `work`.
 */
import { STOPPED_BY_USER } from '../../chat/sharedTexts'
import type { TurnReply } from '../../chat/turnReply'
import { errorDetailOf, formatLocalEngineError } from '../localEngineError'
import type { CodexProcess } from './codexProcesses'
import type { HelperWatch } from './helperWatch'
import type { CodexTurnEnd } from './notifications'

export type CodexStep =
  | 'resting'
  /** A message of the person's has claimed the process. A goal may still have Codex at work. */
  | 'preparing'
  /** Codex has got the message. What it tells now belongs to an earlier turn, or to none of ours. */
  | 'asked'
  /** Codex has named its turn, and lets nobody interrupt it yet. */
  | 'accepted'
  | 'answering'
  /** The reply has ended, and Codex goes on by itself towards the chat's goal, one turn after the other. */
  | 'pursuing'
  /** Codex doesn't end what it was told to end, or only its helpers are still of use. No message goes there any more. */
  | 'lost'

export interface CodexWork {
  readonly step: CodexStep
  /** The turn whose reply waits for it. */
  readonly turn?: CodexTurn
  /** What Codex works on, by its own name. Nothing between two turns of a goal. */
  readonly codexTurnId?: string
  /** The chat has a goal that isn't reached. */
  readonly hasGoal: boolean
}

export const AT_REST: CodexWork = { step: 'resting', turn: undefined, codexTurnId: undefined, hasGoal: false }

export interface CodexTurn {
  readonly reply: TurnReply
  readonly projectId?: string
  /** Not there while it is being prepared. */
  process?: CodexProcess
  /** The person wants it to end. */
  isStopping?: true
  helpers?: HelperWatch
}

export interface CodexTurnsNeeds {
  /** Hears for which reply Codex goes on by itself in a chat; null when it no longer does. */
  notePursuit: (threadId: string, requestId: string | null) => void
}

export type CodexTurns = ReturnType<typeof createCodexTurns>

export function createCodexTurns({ notePursuit }: CodexTurnsNeeds) {
  /** By the request id of the window. */
  const turns = new Map<string, CodexTurn>()

  const isOpen = (turn: CodexTurn) => turns.get(turn.reply.requestId) === turn

  function change(process: CodexProcess, news: Partial<CodexWork>): void {
    const before = process.work.step
    process.work = { ...process.work, ...news }
    const { step } = process.work
    if (step === before || !process.latestTurn) return
    const { threadId, requestId } = process.latestTurn.reply
    if (step === 'pursuing') notePursuit(threadId, requestId)
    else if (before === 'pursuing') notePursuit(threadId, null)
  }

  /** No reply waits for the process any more. */
  function leave(process: CodexProcess): void {
    const { step, codexTurnId, hasGoal } = process.work
    const next = codexTurnId || hasGoal ? 'pursuing' : 'resting'
    change(process, { turn: undefined, step: step === 'lost' ? step : next })
    process.rest()
  }

  function close({ reply, process, helpers }: CodexTurn): void {
    turns.delete(reply.requestId)
    helpers?.stop()
    if (!process) return
    process.approvals.cancelAll()
    leave(process)
  }

  /** The person reads one plain line; what Codex said goes to the log. */
  function fail(turn: CodexTurn, error: unknown, facts: { exitCode?: number | null } = {}): void {
    close(turn)
    const errorDetail = errorDetailOf(error)
    // A stopped turn is shown as stopped, not as failed.
    if (turn.isStopping) turn.reply.stopped()
    else turn.reply.fail(formatLocalEngineError('codex', error), { errorDetail, ...facts })
  }

  function finish(turn: CodexTurn, { how, reason, result }: CodexTurnEnd): void {
    if (how === 'failed') {
      fail(turn, reason)
      return
    }
    const isStopped = how === 'interrupted' && turn.isStopping
    turn.reply.tell(isStopped ? { ...result, result: STOPPED_BY_USER } : result)
    close(turn)
    turn.reply.end({ ok: true })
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

    claim(turn: CodexTurn, process: CodexProcess): void {
      change(process, { turn, step: 'preparing' })
      process.latestTurn = turn
      turn.process = process
    },

    /** The chat goes on with another thread of Codex; nobody hears of the old one any more. */
    changeThread(process: CodexProcess, codexThreadId?: string): void {
      process.codexThreadId = codexThreadId
      change(process, { codexTurnId: undefined, hasGoal: false })
    },

    ask: (process: CodexProcess): void => change(process, { step: 'asked' }),

    /** A message that comes while Codex pursues a goal becomes part of the running turn. */
    accept(process: CodexProcess, codexTurnId = process.work.codexTurnId): void {
      if (process.work.step !== 'asked') return
      const isRunning = codexTurnId === process.work.codexTurnId
      change(process, { codexTurnId, step: isRunning ? 'answering' : 'accepted' })
    },

    /** Codex has begun with a turn, which may be its own idea. */
    begin(process: CodexProcess, codexTurnId?: string): void {
      const { step } = process.work
      const isAsked = step === 'asked' || step === 'accepted'
      change(process, { codexTurnId, step: isAsked ? 'answering' : step === 'resting' ? 'pursuing' : step })
    },

    /** Codex has told how a turn ended. */
    end(process: CodexProcess, end: CodexTurnEnd, endedId?: string): void {
      const { turn, step, codexTurnId } = process.work
      if (endedId && codexTurnId && endedId !== codexTurnId) return
      change(process, { codexTurnId: undefined })
      const isOfGoal = step === 'preparing' || (step === 'asked' && codexTurnId !== undefined)
      if (turn && !isOfGoal) finish(turn, end)
      else process.approvals.cancelAll()
      if (!turn) leave(process)
    },

    noteGoal(process: CodexProcess, hasGoal: boolean): void {
      change(process, { hasGoal })
      if (!process.work.turn) leave(process)
    },

    fail,

    /** The application itself ends it, and says why. */
    refuse(turn: CodexTurn, error: string, facts?: { busy?: boolean; workspace?: string }): void {
      close(turn)
      turn.reply.fail(error, facts)
    },

    /** It was stopped, and nobody waits for Codex to say so. */
    stop(turn: CodexTurn): void {
      close(turn)
      turn.reply.stopped()
    },

    /** Another process is to take the chat's messages, but this one has to stay. */
    lose: (process: CodexProcess): void => change(process, { step: 'lost' }),

    /** The process has ended. */
    forget: (process: CodexProcess): void => change(process, AT_REST),
  }
}
