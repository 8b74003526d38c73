/**
 * Waking a member starts the tool's loop for it, which shows as a card in the member's desk. Stopping ends whichever loop
 * it has, and keeps it asleep.
 */
import type { MemberLoopEvent, MemberLoopRunResult, Result } from '../../../types'
import { answerOrRefuse, refuse } from '../../base/answers'
import type { RunProcessCapture } from '../../base/process/runProcessCapture'
import { latestMemberTickMtime } from '../../memberRuns/memberRuns'
import { CLI_MISSING, isCliMissing } from '../../productCli/missingCli'
import type { MemberCommandNeeds } from '../memberCommand'
import type { StartTickNeeds } from '../operate/startTick'
import type { StartWork } from '../startWork'
import { memberLoopLineNeedsYou } from '../workCard/labels'
import { type ActiveRuns, LASTING, type MemberRun } from './activeRuns'
import { type EngineChoosers, engineArguments } from './engineArguments'
import { type MemberLoopOptions, memberLoopArguments, onlyDecides } from './loopOptions'
import type { RunEvents, Sender } from './runEvents'
import { clearMemberStopRequest } from './stopRequest'
import type { TickWatches } from './tickWatches'
import type { Worker } from './worker'

const STOP_TIMEOUT_MS = 10_000

export interface LoopProcessNeeds {
  memberRuns: ActiveRuns
  startWork: StartWork
  nuvroCli: MemberCommandNeeds['nuvroCli']
  runProcessCapture: RunProcessCapture
  brains: EngineChoosers
  events: RunEvents
  chat: StartTickNeeds['chat']
  watchMemberTickIfNeeded: TickWatches['watchMemberTickIfNeeded']
}

export type LoopProcess = ReturnType<typeof createLoopProcess>

export function createLoopProcess(needs: LoopProcessNeeds) {
  const { memberRuns, nuvroCli, runProcessCapture, brains, events, chat } = needs

  /** The run that keeps the member awake. */
  const lastingRun = (root: string, slug: string) => memberRuns.find(root, slug, { kinds: LASTING })

  async function startMemberLoopProcess(
    sender: Sender,
    root: string,
    slug: string,
    options: MemberLoopOptions,
  ): Promise<MemberLoopRunResult> {
    const isDry = onlyDecides(options)
    const loop = memberRuns.take({ kind: 'loop', root, slug })
    if (!loop) {
      // The present run may be ending for good. The person wants the member awake all the same.
      if (!isDry) clearMemberStopRequest(root, slug)
      const awake = lastingRun(root, slug)
      const known = { runId: awake?.runId, pid: awake?.child?.pid ?? null }
      return { ...refuse('member already awake', 'already_running'), ...known }
    }
    const tickBefore = await latestMemberTickMtime(root, slug)
    const start = await needs.startWork(loop, { page: sender, isDry }, async () => {
      const engine = await engineArguments(brains, root, slug, options)
      return nuvroCli.launchIn(root, [...memberLoopArguments(slug, options), ...engine])
    })
    if (!start.ok) return start
    follow(start.child, sender, loop, options.label)
    needs.watchMemberTickIfNeeded(root, slug, tickBefore)
    return { ok: true, runId: loop.runId, options }
  }

  function follow(child: Worker, sender: Sender, loop: MemberRun, label?: string) {
    const { slug, runId } = loop
    const run = { slug, runId, projectPath: loop.root }
    const tell = (news: Pick<MemberLoopEvent, 'type' | 'line' | 'code' | 'signal'>) =>
      events.sendMemberLoopEvent(sender, { ...run, ...news })

    let startFailure = ''
    child.on('error', ({ message }) => {
      const line = isCliMissing(message) ? CLI_MISSING : message
      if (!child.pid) startFailure = line
      chat.runError(runId, line)
      tell({ type: 'error', line })
    })
    child.on('close', (code, signal) => {
      void chat.runClosed(runId, { code, signal, isLoop: true })
      const how = signal ? `by ${signal}` : `with code ${code ?? 0}`
      tell({ type: 'exit', code, signal, line: startFailure || `${slug} loop exited ${how}.` })
    })
    void chat.runStarted({ root: loop.root, slug, runId, startedAt: loop.startedAt })
    tell({ type: 'started', line: label ? `Started ${slug} for ${label}.` : `Started ${slug}.` })
    for (const stream of ['stdout', 'stderr'] as const)
      events.streamMemberLoopLines(child, stream, sender, run, {
        onProgress: progress => chat.runProgress(runId, progress),
        onLine(line) {
          if (memberLoopLineNeedsYou(line)) chat.runProgress(runId, { kind: 'waiting', text: line })
          else if (stream === 'stderr') chat.runError(runId, line)
        },
      })
  }

  /** The run's id is enough. A member without a loop is put to sleep all the same. */
  async function stopMemberLoopProcess(root?: string | null, slug?: string, runId = ''): Promise<Result> {
    const run = memberRuns.byId(runId)
    const [cwd, member] = [root || run?.root, slug || run?.slug]
    if (!cwd || !member) return refuse('member loop not found', 'not_found')
    return answerOrRefuse(async () => {
      memberRuns.stop(cwd, member)
      const { command, args, env } = await nuvroCli.launchIn(cwd, [
        'member',
        'loop',
        member,
        '--stop',
        '--json',
      ])
      const stop = await runProcessCapture(command, args, { cwd, env, timeoutMs: STOP_TIMEOUT_MS })
      if (stop.ok) return { ok: true }
      const reason = stop.stderr.trim() || stop.stdout.trim() || stop.error || `stop exited ${stop.status}`
      // The tool says it in words only.
      return refuse(reason, /not found/i.test(reason) ? 'not_found' : undefined)
    })
  }

  return { lastingRun, startMemberLoopProcess, stopMemberLoopProcess }
}
