/** One Claude Code process for one turn. */
import type { ResultEvent } from '../../../types'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import type { TurnReply } from '../../chat/turnReply'
import type { EngineProgramOptions, EnginePrograms } from '../engineProgram'
import { normalizeClaudeEvent, runsInBackground } from './claudeEvents'
import {
  type ClaudeFailure,
  exitFailure,
  isClaudeResultError,
  resultError,
  startFailure,
  tellsOfLostSession,
} from './claudeFailures'

/** Claude stays as long as what it has started, and the turn with it. */
const STILL_RUNS = 'Claude has answered, but something that it started is still running. Stop ends it.'

export interface ClaudeOneShotNeeds {
  programs: Pick<EnginePrograms, 'start'>
  requests: Pick<RequestRegistry, 'abortedRequests' | 'trackActiveRequest' | 'clearActiveRequest'>
}

export interface ClaudeLaunch extends Omit<EngineProgramOptions, 'onMessage'> {
  command: string
  args: string[]
  /** Takes the turn over when Claude hasn't got its session. */
  onLostSession?: () => void
}

/** Settles when the turn has ended, and the window has heard everything, or when it was handed over. Never fails. */
export function createClaudeOneShot({ programs, requests }: ClaudeOneShotNeeds) {
  return async (
    reply: TurnReply,
    { command, args, onLostSession, ...options }: ClaudeLaunch,
  ): Promise<void> => {
    const { requestId } = reply
    const { abortedRequests, trackActiveRequest, clearActiveRequest } = requests
    if (abortedRequests.delete(requestId)) return reply.stopped()

    let exitCode: number | null = null
    let hasAnswered = false
    let errored: ResultEvent | undefined
    let failure: ClaudeFailure | undefined
    let hasLostSession = false
    let leavesRunning = false

    function onMessage(message: unknown) {
      const event = normalizeClaudeEvent(message)
      hasLostSession ||= tellsOfLostSession(message)
      leavesRunning = runsInBackground(message) ?? leavesRunning
      if (!event || hasLostSession) return
      if (event.type === 'result') {
        hasAnswered = true
        errored = isClaudeResultError(event) ? event : undefined
      }
      reply.tell(event)
      if (event.type === 'result' && leavesRunning) reply.tell({ status: STILL_RUNS })
    }

    reply.tell({ type: 'local_started', cwd: options.cwd })
    try {
      const program = trackActiveRequest(requestId, programs.start(command, args, { ...options, onMessage }))
      exitCode = await program.exit
      // What its model service refused, Claude tells as its answer and not as an error of its own.
      if (exitCode !== 0 || !hasAnswered)
        failure = exitFailure(exitCode, errored?.result || program.complaint())
      hasLostSession ||= exitCode !== 0 && tellsOfLostSession(program.complaint())
    } catch (error) {
      failure = startFailure(error)
    }
    clearActiveRequest(requestId)

    if (abortedRequests.delete(requestId)) reply.stopped({ exitCode })
    else if (hasLostSession && onLostSession) onLostSession()
    else if (failure) reply.fail(failure.error, failure.facts)
    else if (errored) reply.end({ error: resultError(errored), exitCode })
    else reply.end({ ok: true, exitCode })
  }
}
