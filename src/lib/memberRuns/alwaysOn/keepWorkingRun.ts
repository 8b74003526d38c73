/** One keep-working run as a process: started, told to its card and its window, and handed back when it has closed. */
import type { MemberLoopEvent } from '../../../types'
import type { Runs } from '../../application/requests/runs'
import { refuse } from '../../base/answers'
import { ignoreFailure } from '../../base/async/outcomes'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { keepNewest } from '../../base/process/runProcessCapture'
import type { ContinuousChoice } from '../../members/brain/memberEngines'
import { memberAlwaysOnKey } from '../../members/identity'
import type { MemberRun } from '../../members/loops/activeRuns'
import type { RunEvents, Sender } from '../../members/loops/runEvents'
import { AROUND_ENGINE_SECONDS, type Worker } from '../../members/loops/worker'
import type { OperateScript } from '../../members/operate/operateScript'
import type { MemberRunChat } from '../../members/runChat/controller'
import type { MemberRunOutcome } from '../../members/runChat/outcome'
import type { StartWork } from '../../members/startWork'
import { readProjectJson } from '../../projects/projectJson'
import { memberLoopFilePath } from '../loopFiles'
import { keepWorkingRunReceipt, latestMemberTickMtime } from '../memberRuns'
import type { MemberRows } from './memberRows'
import { keepWorkingArguments } from './operateArguments'
import { KEEP_WORKING_MAX_WALL_SECONDS } from './policy'
import type { AlwaysOnTelemetry } from './runTelemetry'
import { readMemberSteeringItems } from './steering'

const OUTPUT_KEPT = 1_000_000

/** Codes of starts that the member's switch, stop or removal has called off. */
const AWAY = ['off', 'asleep', 'being_removed']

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
  startWork: StartWork
  operateScript: OperateScript
  memberContinuousChoice: (root: string, slug: string, alwaysOn: boolean) => Promise<ContinuousChoice>
  findQv: () => Promise<string>
  memberRunChat: MemberRunChat
  events: RunEvents
  watchMemberTickIfNeeded: (root: string, slug: string, initialMtimeMs: number) => void
}

export type KeepWorkingRuns = ReturnType<typeof createKeepWorkingRuns>

export function createKeepWorkingRuns(
  needs: KeepWorkingRunsNeeds,
  { rows, telemetry, now }: { rows: MemberRows; telemetry: AlwaysOnTelemetry; now: () => number },
) {
  const { operateScript, memberRunChat, events } = needs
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
    const { root, slug } = member
    const armed = () => memberAlwaysOnTimers.get(memberAlwaysOnKey(root, slug))
    const loop = armed()
    const start = await needs.startWork(run, {}, async () => {
      const script = await operateScript.find()
      if (!script) return refuse('member-operate script not found')
      const choice = await needs.memberContinuousChoice(root, slug, true)
      if (!choice.ok) return choice
      await rows.recordChoice(root, slug, choice)
      const qv = choice.agent === 'nuvro' && (await needs.findQv())
      const flags = keepWorkingArguments(choice, KEEP_WORKING_MAX_WALL_SECONDS)
      const args = [slug, '--json', ...flags, ...(qv ? ['--qv-bin', qv] : [])]
      const [latest, tickBefore, steeringAtStart] = await Promise.all([
        readProjectJson(root, memberLoopFilePath(root, slug, 'latest')).then(recordOf),
        latestMemberTickMtime(root, slug),
        readMemberSteeringItems(root, slug),
      ])
      // A start that was prepared before a stop never spawns after it.
      if (!loop || armed() !== loop) return refuse('always-on loop is off', 'off')
      const launch = operateScript.launch(script, args, KEEP_WORKING_MAX_WALL_SECONDS + AROUND_ENGINE_SECONDS)
      return { ...launch, choice, latest, tickBefore, steeringAtStart }
    })
    if (!start.ok) return AWAY.includes(start.code ?? '') ? { ok: true, code: 'off' } : start
    const { child, launch } = start
    const { choice, latest, tickBefore, steeringAtStart } = launch
    const [{ runId }, startedAt] = [run, now()]
    const plan = { goal: textOf(recordOf(latest.active_goal).title), next: textOf(latest.next_step) }
    void memberRunChat.runStarted({ root, slug, runId, startedAt, ...plan })
    needs.watchMemberTickIfNeeded(root, slug, tickBefore)

    void ignoreFailure(async () => {
      const { output, ...exit } = await follow(child, member, run)
      const receipt = await keepWorkingRunReceipt(root, slug, output, tickBefore)
      const outcome = await memberRunChat.runClosed(runId, { ...exit, receipt })
      telemetry.ended(outcome, now() - startedAt)
      await onClosed({ receipt, outcome, steeringAtStart })
    })
    return { ok: true, runId, pid: child.pid ?? null, engine: choice.agent }
  }

  /** Settles when the process has closed. The person reads the card, so raw lines go to no window. */
  function follow(child: Worker, { root, slug, sender }: Member, memberRun: MemberRun) {
    const { runId } = memberRun
    const run = { slug, projectPath: root, runId, keepWorking: true }
    function tellBoth(news: Pick<MemberLoopEvent, 'type' | 'line' | 'code' | 'signal'>) {
      events.sendMemberLoopEvent(sender, { ...run, ...news })
      events.sendMemberOperateEvent(sender, { ...run, ...news })
    }

    child.on('error', ({ message }) => {
      memberRunChat.runError(runId, message)
      tellBoth({ type: 'error', line: 'The work hit a problem.' })
    })
    const output = keepNewest(child.stdout, OUTPUT_KEPT)
    const closed = new Promise<{ code: number | null; signal: string | null; output: string }>(resolve =>
      child.on('close', (code, signal) => {
        tellBoth({ type: 'exit', code, signal, line: exitLine(slug, code, signal) })
        resolve({ code, signal, output: output() })
      }),
    )
    events.sendMemberLoopEvent(sender, {
      ...run,
      type: 'started',
      line: `Started ${slug} on the current goal.`,
    })
    events.sendMemberOperateEvent(sender, { ...run, type: 'started', line: `${slug} started working.` })
    for (const stream of ['stdout', 'stderr'] as const)
      events.streamMemberLoopLines(child, stream, sender, run, {
        suppressRaw: true,
        onProgress: progress => memberRunChat.runProgress(runId, progress),
        onLine: line => stream === 'stderr' && memberRunChat.runError(runId, line),
      })
    return closed
  }

  return { alreadyRunning, startKeepWorkingMemberRun }
}

function exitLine(slug: string, code: number | null, signal: string | null): string {
  if (signal) return `${slug} stopped.`
  return code === 0
    ? `${slug} ended this run.`
    : `${slug} run ended with an error (exit ${code ?? 'unknown'}).`
}
