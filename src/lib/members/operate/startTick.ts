/**
 * One tick of a member as the application sees it: the operate script is started, shown as a card in the member's desk,
 * and read when it has ended.
 */
import { refuse } from '../../base/answers'
import { pathExistsAsync } from '../../base/files/fileProbes'
import type { Fields } from '../../base/json/fields'
import { keepNewest } from '../../base/process/runProcessCapture'
import type { ScriptLauncher } from '../../base/process/scriptLauncher'
import { isMemberOperateProgress, latestMemberTickMtime, runReceipt } from '../../memberRuns/memberRuns'
import type { MemberRun } from '../loops/activeRuns'
import type { RunEvents } from '../loops/runEvents'
import type { Worker } from '../loops/worker'
import type { MemberRunChat } from '../runChat/controller'
import type { MemberRunOutcome } from '../runChat/outcome'
import type { NotStarted, StartOptions, StartWork } from '../startWork'

const SCRIPT = 'member-operate'
const OUTPUT_KEPT = 8_000_000
const ERROR_LINES_KEPT = 80

export interface TickPlan {
  /** What follows the member's name on the command line. */
  args: string[]
  longestSeconds: number
  /** Shown on the card until the tick reports its own. */
  goal?: string
  next?: string
}

export interface TickEnd {
  code: number | null
  signal: string | null
  /** Why there was no process. */
  error?: string
  /** The last lines of its error output that tell no progress. */
  errorLines: string[]
  progressEvents: number
  receipt: Fields | null
  /** As its card tells it. */
  outcome: MemberRunOutcome | null
}

export interface StartTickNeeds {
  startWork: StartWork
  scripts: Pick<ScriptLauncher, 'scriptPath' | 'scriptCommand'>
  events: Pick<RunEvents, 'streamMemberLoopLines'>
  chat: Pick<MemberRunChat, 'runStarted' | 'runProgress' | 'runError' | 'runClosed'>
}

export type StartTick = ReturnType<typeof createStartTick>

export function createStartTick({ startWork, scripts, events, chat }: StartTickNeeds) {
  /** `ended` never rejects. `tickBefore` is when the member's last receipt was written. */
  return async function startTick(
    run: MemberRun,
    options: StartOptions,
    prepare: (tickBefore: number) => Promise<TickPlan | NotStarted>,
  ): Promise<{ ok: true; child: Worker; ended: Promise<TickEnd> } | NotStarted> {
    const { root, slug, runId, kind } = run
    const tickBefore = await latestMemberTickMtime(root, slug)
    let plan!: TickPlan
    const start = await startWork(run, options, async () => {
      if (!(await pathExistsAsync(scripts.scriptPath(SCRIPT))))
        return refuse('member-operate script not found', 'no_script')
      const prepared = await prepare(tickBefore)
      if ('ok' in prepared) return prepared
      plan = prepared
      const { env, ...launch } = scripts.scriptCommand(SCRIPT, [slug, '--json', ...plan.args])
      return { ...launch, env: { ...env, NODE_NO_WARNINGS: '1' }, longestSeconds: plan.longestSeconds }
    })
    if (!start.ok) return start

    const { child } = start
    void chat.runStarted({ root, slug, runId, startedAt: Date.now(), goal: plan.goal, next: plan.next })
    const output = keepNewest(child.stdout, OUTPUT_KEPT)
    let progressEvents = 0
    let errorLines: string[] = []
    let error: string | undefined
    function noteError(line: string): void {
      errorLines = [...errorLines, line].slice(-ERROR_LINES_KEPT)
      chat.runError(runId, line)
    }
    const address = { slug, projectPath: root, runId, ...(kind === 'keepWorking' && { keepWorking: true }) }
    for (const stream of ['stdout', 'stderr'] as const)
      events.streamMemberLoopLines(child, stream, options.page, address, {
        suppressRaw: true,
        onProgress(progress) {
          progressEvents++
          chat.runProgress(runId, progress)
        },
        onLine: line => stream === 'stderr' && !isMemberOperateProgress(line) && noteError(line),
      })
    child.on('error', ({ message }) => {
      error = message
      noteError(message)
    })
    const ended = new Promise<TickEnd>(resolve => {
      child.on('close', async (code, signal) => {
        const receipt = await runReceipt(root, slug, output(), tickBefore).catch(() => null)
        const outcome = await chat.runClosed(runId, { code, signal, receipt }).catch(() => null)
        resolve({ code, signal, error, errorLines, progressEvents, receipt, outcome })
      })
    })
    return { ok: true, child, ended }
  }
}
