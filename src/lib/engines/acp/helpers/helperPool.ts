/**
 * The agent processes of the chats, from their start to their end. One with its tools holds hundreds of megabytes, so it
 * is ended after a quiet spell, and the chat's next message loads the session into a new one. Whatever an agent has
 * started dies with it: a helper stays as long as anything of its chat may still be running.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { within } from '../../../base/async/within'
import { HOUR_MS, MINUTE_MS } from '../../../base/durations'
import { type Fields, finiteNumber } from '../../../base/json/fields'
import { isPidAlive } from '../../../base/process/processIdentity'
import { descendantPids, readProcessTable } from '../../../base/process/processTable'
import type { LogTelemetry } from '../../../telemetry/logTelemetry'
import type { AcpAgent } from '../acpAgent'
import type { ConfirmedModel, LostResume } from '../acpSession'
import { isBackgroundToolUpdate } from '../sessionUpdates'

const DEFAULT_IDLE_MS = 2 * MINUTE_MS
/** A reply that is read and answered shouldn't pay for a new start. */
const DEFAULT_RECENT_IDLE_MS = 5 * MINUTE_MS
const DEFAULT_OPEN_IDLE_MS = HOUR_MS
/** Shorter than the wait for an exit, so that two helpers never hold one session. */
const DEFAULT_GRACE_MS = 4000
const EXIT_WAIT_MS = 5000
const MAX_REMEMBERED_STOPS = 500

export type StopReason = 'stop' | 'stop_during_start' | 'prompt_timeout'

export interface Helper {
  readonly agent: AcpAgent
  /** See `acpProcessKey`. */
  readonly key: string
  readonly engineId: string
  readonly threadId: string
  readonly cwd: string
  /** Whether the person trusted the folder when it was started. */
  readonly isTrusted: boolean
  /** See `EnginePrograms`. */
  readonly programsLeftOut: string
  /** There once it can take prompts. */
  session?: HelperSession
}

export interface HelperSession extends ConfirmedModel {
  id: string
  hasBrowserTools: boolean
  /** Something was said in it. */
  hasHeard?: boolean
}

interface Watch {
  /** Only while the helper waits for its chat's next turn. */
  idle?: { timer: NodeJS.Timeout }
  /** What ran under it before its first turn: its own machinery. */
  baseline?: Promise<Set<number> | null>
  hasBackgroundWork?: boolean
  keptFor: Set<string>
}

export interface HelperPoolNeeds {
  env: NodeJS.ProcessEnv
  logTelemetry: LogTelemetry
  isChatOpen: (threadId: string) => boolean
  listProcesses?: typeof readProcessTable
}

export type HelperPool = ReturnType<typeof createHelperPool>

export function createHelperPool({
  env,
  logTelemetry,
  isChatOpen,
  listProcesses = readProcessTable,
}: HelperPoolNeeds) {
  /** Replaces all three times; 0 keeps helpers for ever. */
  const idleMs = milliseconds(env.TARQUEN_ACP_IDLE_TTL_MS)
  const graceMs = milliseconds(env.TARQUEN_ACP_STOP_GRACE_MS) ?? DEFAULT_GRACE_MS
  const helpers = new Map<Helper, Watch>()
  const leaving = new Set<Helper>()
  /** Never logged: they only tell whether an idle stop came before a lost session. */
  let idleStoppedSessions: (string | undefined)[] = []
  let lostResumes = 0
  let latest: Helper | undefined

  const all = () => [...helpers.keys()]

  async function processesUnder({ agent: { pid } }: Helper): Promise<Set<number> | null> {
    const table = pid && (await listProcesses())
    return table ? descendantPids(pid, table) : null
  }

  function wake(helper: Helper): Watch | undefined {
    const watch = helpers.get(helper)
    clearTimeout(watch?.idle?.timer)
    if (watch) watch.idle = undefined
    return watch
  }

  function rest(helper: Helper, usualMs = idleTimeOf(helper)): void {
    const watch = wake(helper)
    if (watch && idleMs !== 0)
      watch.idle = { timer: setTimeout(check, idleMs ?? usualMs, helper, watch).unref() }
  }

  function idleTimeOf(helper: Helper): number {
    if (isChatOpen(helper.threadId)) return DEFAULT_OPEN_IDLE_MS
    return helper === latest ? DEFAULT_RECENT_IDLE_MS : DEFAULT_IDLE_MS
  }

  async function check(helper: Helper, watch: Watch): Promise<void> {
    const { idle } = watch
    const backend = helper.engineId
    function noteKept(reason: string, facts?: object) {
      if (!watch.keptFor.has(reason)) logTelemetry('acp_idle_stop_kept', { backend, reason, ...facts })
      watch.keptFor.add(reason)
    }
    if (watch.hasBackgroundWork) return noteKept('background_tool')

    const [baseline, running] = await Promise.all([watch.baseline, processesUnder(helper)])
    // A turn, a stop or a window came in between.
    if (watch.idle !== idle) return
    if (helper.agent.isWaiting()) return rest(helper)
    const extraProcesses = baseline && running ? [...running].filter(pid => !baseline.has(pid)).length : null
    if (extraProcesses !== 0) {
      if (extraProcesses === null) noteKept('check_unavailable')
      else noteKept('live_processes', { extraProcesses })
      return rest(helper, DEFAULT_IDLE_MS)
    }
    idleStoppedSessions = [...idleStoppedSessions, helper.session?.id].slice(-MAX_REMEMBERED_STOPS)
    logTelemetry('acp_idle_stopped', { backend })
    stop(helper)
  }

  /** `reason`: logged if the helper had to be killed. */
  function stop(helper: Helper, reason?: StopReason): void {
    const watch = wake(helper)
    if (!watch) return
    helpers.delete(helper)
    leaving.add(helper)
    if (reason) void noteForcedStop(helper, watch, reason)
    helper.agent.kill()
  }

  /** Looks at the end of the grace, just before the agent kills what is left. */
  async function noteForcedStop(helper: Helper, { baseline }: Watch, reason: StopReason): Promise<void> {
    const { agent, engineId: backend } = helper
    const lists = Promise.all([baseline, processesUnder(helper)])
    let known: number[] = []
    void lists.then(sets => {
      known = sets.flatMap(pids => [...(pids ?? [])])
    })
    await pause(graceMs, undefined, { ref: false })
    const helperClosed = agent.isClosed()
    const count = [...new Set(known)].filter(isPidAlive).length + (helperClosed ? 0 : 1)
    if (count > 0) logTelemetry('acp_force_stopped', { backend, reason, helperClosed, count })
  }

  return {
    graceMs,
    all,
    stop,
    /** The helper's turn is over. */
    rest: (helper: Helper) => rest(helper),

    /** Call it at the helper's start, so that a stop or a quit finds it during the set-up. */
    add(helper: Helper): void {
      helpers.set(helper, { keptFor: new Set() })
      void helper.agent.ended.then(() => {
        wake(helper)
        helpers.delete(helper)
        leaving.delete(helper)
      })
    },

    /** Call it after the set-up, before any tool can run. */
    async captureBaseline(helper: Helper): Promise<void> {
      const watch = helpers.get(helper)
      if (!watch || idleMs === 0) return
      watch.baseline = processesUnder(helper)
      await watch.baseline
    },

    noteTurn(helper: Helper): void {
      latest = helper
      wake(helper)
    },

    observeUpdate(helper: Helper, update: Fields): void {
      const watch = helpers.get(helper)
      if (watch && isBackgroundToolUpdate(update)) watch.hasBackgroundWork = true
    },

    /** A window has opened or left the chat: the time that applies now counts from now. */
    rearmThread(threadId: string): void {
      for (const [helper, { idle }] of helpers) if (idle && helper.threadId === threadId) rest(helper)
    },

    /** Settles when the chat's stopped helpers have gone, or have had their time. */
    async exitWait(threadId: string): Promise<void> {
      const exits = [...leaving]
        .filter(helper => helper.threadId === threadId)
        .map(({ agent }) => agent.ended)
      await within(EXIT_WAIT_MS, Promise.all(exits))
    },

    noteResumeLost({ backend, resume, reason }: LostResume): void {
      const afterIdleStop = idleStoppedSessions.includes(resume)
      logTelemetry('acp_resume_lost', { backend, reason, count: ++lostResumes, afterIdleStop })
    },
  }
}

function milliseconds(setting: string | undefined): number | undefined {
  const ms = finiteNumber(setting)
  return ms !== null && ms >= 0 ? ms : undefined
}
