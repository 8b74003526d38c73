/**
 * Claude Code processes that stay for their chat's next message, one for each chat at most. Between two turns a process
 * may go on printing; nobody hears of that.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import type { RunningWork } from '../../application/requests/runningWork'
import { messageOf } from '../../base/errors'
import { recordOf } from '../../base/json/fields'
import type { TurnAddress, TurnReply } from '../../chat/turnReply'
import type { EngineProgram, EnginePrograms } from '../engineProgram'
import { userFrame } from './claudeArguments'
import { normalizeClaudeEvent, takenUpMessage } from './claudeEvents'
import {
  exitFailure,
  isClaudeResultError,
  resultError,
  startFailure,
  tellsOfLostSession,
} from './claudeFailures'

const LAST_WORDS_MS = 1000

/** What a process was started for; with any of it changed, the chat needs another one. */
export interface WarmSettings {
  cwd: string
  resume: string | null
  profileId: string
  model: string | null
  isTrusted: boolean
  /** See `EnginePrograms`. */
  programsLeftOut: string
}

export interface WarmLaunch {
  settings: WarmSettings
  command: string
  args: string[]
  env: NodeJS.ProcessEnv
  /** It can work in the browser beside the chat, as every turn needs it. */
  hasBrowserTools: boolean
}

interface WarmProcess extends Pick<WarmLaunch, 'settings' | 'hasBrowserTools'> {
  program: EngineProgram
  /** As Claude named it; from then on the window asks for this session. */
  sessionId?: unknown
  /** The turn that it is answering. */
  turn: TurnReply | null
  /** Takes that turn over when Claude hasn't got its session. */
  onLostSession?: () => void
  /**
   * The ids of words that it hasn't taken up. Steered ones get an answer of their own, after the running one. A new process
   * first ends an empty turn where a server has ended with the old one.
   */
  waitingWords: Set<string>
  /** Older programs don't. */
  tellsWhatItTakesUp?: boolean
}

export interface WarmClaudeNeeds {
  programs: Pick<EnginePrograms, 'start'>
  requests: Pick<RequestRegistry, 'abortedRequests'>
  runningWork: Pick<RunningWork, 'enter'>
}

export function createWarmClaude({ programs, requests, runningWork }: WarmClaudeNeeds) {
  /** By thread key. */
  const warmProcesses = new Map<string, WarmProcess>()

  const serving = (requestId: string) =>
    [...warmProcesses].find(([, { turn }]) => turn?.requestId === requestId)

  function stopWarm(threadKey: string): void {
    warmProcesses.get(threadKey)?.program.destroy()
    warmProcesses.delete(threadKey)
  }

  function stopAllWarm(): void {
    for (const threadKey of [...warmProcesses.keys()]) stopWarm(threadKey)
  }

  function hear(threadKey: string, warm: WarmProcess, message: unknown): void {
    if (tellsOfLostSession(message)) giveUpSession(threadKey, warm)
    const takenUp = takenUpMessage(message)
    if (takenUp) warm.waitingWords.delete(takenUp)
    warm.tellsWhatItTakesUp ||= recordOf(message).type === 'command_lifecycle'
    const event = normalizeClaudeEvent(message)
    if (!event) return
    if (event.type === 'system_init' || event.type === 'result') warm.sessionId = event.session_id
    const { turn } = warm
    turn?.tell(event)
    if (!turn || event.type !== 'result') return
    if (warm.tellsWhatItTakesUp && warm.waitingWords.size > 0) return
    warm.turn = null
    const failed = isClaudeResultError(event)
    turn.end(failed ? { error: resultError(event) } : { ok: true })
    if (failed && warmProcesses.get(threadKey) === warm) stopWarm(threadKey)
  }

  function giveUpSession(threadKey: string, warm: WarmProcess): void {
    if (warmProcesses.get(threadKey) === warm) stopWarm(threadKey)
    const { turn } = warm
    warm.turn = null
    if (turn) warm.onLostSession?.()
  }

  /** The process ended or didn't start. */
  async function watchEnd(threadKey: string, warm: WarmProcess): Promise<void> {
    const failure = await warm.program.exit.then(
      // Between two turns it may end as it likes.
      exitCode => (exitCode === 0 && !warm.turn ? null : exitFailure(exitCode, warm.program.complaint())),
      startFailure,
    )
    if (failure && tellsOfLostSession(warm.program.complaint())) return giveUpSession(threadKey, warm)
    if (warmProcesses.get(threadKey) === warm) warmProcesses.delete(threadKey)
    const { turn } = warm
    warm.turn = null
    if (failure) turn?.fail(failure.error, failure.facts)
  }

  runningWork.enter('warmClaude', { serves: requestId => serving(requestId) !== undefined, end: stopAllWarm })

  return {
    stopWarm,
    /** The person's account has changed, or the application ends. */
    stopAllWarm,

    isAnswering: (threadKey: string): boolean => Boolean(warmProcesses.get(threadKey)?.turn),

    /** Whether the chat has a process for this folder and session. */
    isWarm(threadKey: string, { cwd, resume }: Pick<WarmSettings, 'cwd' | 'resume'>): boolean {
      const warm = warmProcesses.get(threadKey)
      return warm !== undefined && warm.settings.cwd === cwd && isSession(warm, resume)
    },

    /** Whether the chat's process can take a turn with these settings. */
    canServe(threadKey: string, settings: WarmSettings): boolean {
      const warm = warmProcesses.get(threadKey)
      return (
        warm?.hasBrowserTools === true &&
        warm.settings.cwd === settings.cwd &&
        warm.settings.profileId === settings.profileId &&
        warm.settings.model === settings.model &&
        warm.settings.isTrusted === settings.isTrusted &&
        warm.settings.programsLeftOut === settings.programsLeftOut &&
        isSession(warm, settings.resume)
      )
    },

    /** Starts a process in place of the chat's old one. Throws when the system refuses it at once. */
    spawnWarm(threadKey: string, { command, args, env, settings, hasBrowserTools }: WarmLaunch): void {
      stopWarm(threadKey)
      const program = programs.start(command, args, {
        cwd: settings.cwd,
        env,
        input: 'open',
        onMessage: message => hear(threadKey, warm, message),
      })
      const warm: WarmProcess = { program, settings, hasBrowserTools, turn: null, waitingWords: new Set() }
      warmProcesses.set(threadKey, warm)
      watchEnd(threadKey, warm)
    },

    /** Hands the chat's process the message of a turn, and the turn with it. */
    async answer(
      threadKey: string,
      turn: TurnReply,
      message: string,
      onLostSession: () => void,
    ): Promise<void> {
      const warm = warmProcesses.get(threadKey)!
      warm.turn = turn
      warm.onLostSession = onLostSession
      const words = userFrame(message)
      warm.waitingWords.add(words.uuid)
      try {
        await warm.program.write(words)
      } catch (error) {
        // A failed write comes with the process's end, which tells more.
        await pause(LAST_WORDS_MS)
        if (warm.turn !== turn) return
        warm.turn = null
        turn.fail(`write failed: ${messageOf(error)}`)
        if (warmProcesses.get(threadKey) === warm) stopWarm(threadKey)
      }
    },

    stop(requestId: string): void {
      const [threadKey, warm] = serving(requestId) ?? []
      if (!threadKey || !warm?.turn) return
      const { turn } = warm
      // Its exit isn't reported any more.
      warm.turn = null
      turn.stopped()
      requests.abortedRequests.delete(requestId)
      stopWarm(threadKey)
    },

    steer({ page, requestId, threadId }: TurnAddress, text: string): Promise<boolean> {
      const warm = warmProcesses.get(threadId)
      const isItsTurn = warm?.turn?.requestId === requestId && warm.turn.page === page
      if (!isItsTurn || warm.program.closed) return Promise.resolve(false)
      const words = userFrame(text)
      warm.waitingWords.add(words.uuid)
      return warm.program.write(words).then(
        () => true,
        () => false,
      )
    },
  }
}

/** Once the process has begun a session, a window that names none wants a new one. */
const isSession = ({ settings, sessionId }: WarmProcess, resume: string | null) =>
  resume ? resume === settings.resume || resume === sessionId : !settings.resume && !sessionId
