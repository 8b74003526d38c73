/** One keep-working run as a process: started, told to its card and its window, and handed back when it has closed. */
import type { MemberLoopEvent } from '../../../types'
import type { Runs } from '../../application/requests/runs'
import { refuse } from '../../base/answers'
import { ignoreFailure } from '../../base/async/outcomes'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import type { ContinuousChoice } from '../../members/brain/memberEngines'
import { memberAlwaysOnKey } from '../../members/identity'
import type { MemberRun } from '../../members/loops/activeRuns'
import type { RunEvents, Sender } from '../../members/loops/runEvents'
import { AROUND_ENGINE_SECONDS } from '../../members/loops/worker'
import type { StartTick } from '../../members/operate/startTick'
import type { MemberRunOutcome } from '../../members/runChat/outcome'
import { readProjectJson } from '../../projects/projectJson'
import { memberLoopFilePath } from '../loopFiles'
import type { MemberRows } from './memberRows'
import { keepWorkingArguments } from './operateArguments'
import { KEEP_WORKING_MAX_WALL_SECONDS } from './policy'
import type { AlwaysOnTelemetry } from './runTelemetry'
import { readMemberSteeringItems } from './steering'

export interface Member {
  root: string
  slug: string
  /** The window that hears of the run. */
  sender: Sender
}

/** Of a check or a start. With `ok`, a code says why no run began. */
export type TickResult =
  | { ok: true; code?: undefined; runId: string; pid: number | null; engine: string | null }
  | { ok: true; code: 'already_running'; runId: string | null; pid: number | null }
  | { ok: true; code: 'armed_waiting'; reason: string; until: string | null }
  | { ok: true; code: 'off' }
  | { ok: false; code?: string; error: string }

export interface ClosedRun {
  /** Null when it left no record of its own. */
  receipt: Fields | null
  /** As its card tells it. */
  outcome: MemberRunOutcome | null
  steeringAtStart: string[]
}

export interface KeepWorkingRunsNeeds {
  runs: Pick<Runs, 'memberRuns' | 'memberAlwaysOnTimers'>
  startTick: StartTick
  memberContinuousChoice: (root: string, slug: string, alwaysOn: boolean) => Promise<ContinuousChoice>
  findQv: () => Promise<string>
  events: RunEvents
  watchMemberTickIfNeeded: (root: string, slug: string, initialMtimeMs: number) => void
}

export type KeepWorkingRuns = ReturnType<typeof createKeepWorkingRuns>

export function createKeepWorkingRuns(
  needs: KeepWorkingRunsNeeds,
  { rows, telemetry, now }: { rows: MemberRows; telemetry: AlwaysOnTelemetry; now: () => number },
) {
  const { events } = needs
  const { memberRuns, memberAlwaysOnTimers } = needs.runs

  /** Whatever started it. */
  function alreadyRunning({ root, slug }: Omit<Member, 'sender'>): TickResult | null {
    const live = memberRuns.inTheWayOf('keepWorking', root, slug)
    return live
      ? { ok: true, code: 'already_running', runId: live.runId, pid: live.child?.pid ?? null }
      : null
  }

  async function startKeepWorkingMemberRun(
    member: Member,
    onClosed: (run: ClosedRun) => Promise<void>,
  ): Promise<TickResult> {
    const { root, slug } = member
    const run = memberRuns.take({ kind: 'keepWorking', root, slug })
    if (!run) return alreadyRunning(member)!
    const began = now()
    const result = await spawnKeepWorkingMemberRun(member, run, onClosed)
    if (!result.ok || !result.code) telemetry.startResult(result, now() - began)
    return result
  }

  async function spawnKeepWorkingMemberRun(
    member: Member,
    run: MemberRun,
    onClosed: (run: ClosedRun) => Promise<void>,
  ): Promise<TickResult> {
    const { root, slug, sender } = member
    const { runId } = run
    const armed = () => memberAlwaysOnTimers.get(memberAlwaysOnKey(root, slug))
    const loop = armed()
    const address = { slug, projectPath: root, runId, keepWorking: true }
    function tellBoth(
      news: Pick<MemberLoopEvent, 'type' | 'line' | 'code' | 'signal'>,
      operateLine = news.line,
    ) {
      events.sendMemberLoopEvent(sender, { ...address, ...news })
      events.sendMemberOperateEvent(sender, { ...address, ...news, line: operateLine })
    }
    let engine: string | null = null
    let steeringAtStart: string[] = []
    const start = await needs.startTick(run, { page: sender }, async tickBefore => {
      const choice = await needs.memberContinuousChoice(root, slug, true)
      if (!choice.ok) return choice
      engine = choice.agent
      await rows.recordChoice(root, slug, choice)
      const qv = engine === 'nuvro' && (await needs.findQv())
      const latest = recordOf(await readProjectJson(root, memberLoopFilePath(root, slug, 'latest')))
      steeringAtStart = await readMemberSteeringItems(root, slug)
      // A start that was prepared before a stop never spawns after it.
      if (!loop || armed() !== loop) return refuse('always-on loop is off', 'away')
      needs.watchMemberTickIfNeeded(root, slug, tickBefore)
      const flags = keepWorkingArguments(choice, KEEP_WORKING_MAX_WALL_SECONDS)
      return {
        args: [...flags, ...(qv ? ['--qv-bin', qv] : [])],
        longestSeconds: KEEP_WORKING_MAX_WALL_SECONDS + AROUND_ENGINE_SECONDS,
        goal: textOf(recordOf(latest.active_goal).title),
        next: textOf(latest.next_step),
      }
    })
    if (!start.ok) return start.code === 'away' ? { ok: true, code: 'off' } : start
    tellBoth({ type: 'started', line: `Started ${slug} on the current goal.` }, `${slug} started working.`)
    const startedAt = now()
    void ignoreFailure(async () => {
      const { code, signal, error, receipt, outcome } = await start.ended
      if (error) tellBoth({ type: 'error', line: 'The work hit a problem.' })
      tellBoth({ type: 'exit', code, signal, line: exitLine(slug, code, signal) })
      telemetry.ended(outcome, now() - startedAt)
      await onClosed({ receipt, outcome, steeringAtStart })
    })
    return { ok: true, runId, pid: start.child.pid ?? null, engine }
  }

  return { alreadyRunning, startKeepWorkingMemberRun }
}

function exitLine(slug: string, code: number | null, signal: string | null): string {
  if (signal) return `${slug} stopped.`
  return code === 0
    ? `${slug} ended this run.`
    : `${slug} run ended with an error (exit ${code ?? 'unknown'}).`
}
