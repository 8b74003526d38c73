/** One tick of a member, started by the person: its progress goes to their window, its last word is the answer. */
import type { MemberOperateEvent, MemberOperateResult } from '../../../types'
import type { MemberOperate } from '../../application/requests/runs'
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { type Fields, finiteNumber, firstText, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { parseLastJsonLine, parseTrailingJsonObject } from '../../base/json/trailingJson'
import { MEMBER_OPERATE_PROGRESS_PREFIX } from '../../memberRuns/memberRuns'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { memberOperateKey } from '../identity'
import { memberRunIn, newMemberRunId } from '../loops/activeRuns'
import { type EngineChoosers, engineArguments } from '../loops/engineArguments'
import { BEING_REMOVED } from '../loops/loopProcess'
import type { RunEvents, Sender } from '../loops/runEvents'
import { clearMemberStopRequest } from '../loops/stopRequest'
import { keepTail } from '../loops/worker'
import { memberRunFinalOutcome } from '../runChat/outcome'
import type { OperateScript } from './operateScript'

/** The script keeps its own limit; this much later it is told to end. */
const BACKSTOP_SECONDS = 10
const STDOUT_KEPT = 8_000_000
const STDERR_KEPT = 16_000

export interface OperateTick {
  root: string
  slug: string
  script: string
  /** As the window sent them. */
  options: Fields
}

interface TickEnd {
  code?: number | null
  signal?: string | null
  /** Why there was no process. */
  error?: string
  stdout?: string
  stderr?: string
}

export interface OperateRunsNeeds {
  activeMemberOperates: Map<string, MemberOperate>
  operateScript: Pick<OperateScript, 'spawn'>
  brains: EngineChoosers
  events: RunEvents
  isLocked: (root: string, slug: string) => boolean
  logTelemetry: LogTelemetry
}

export type OperateRuns = ReturnType<typeof createOperateRuns>

export function createOperateRuns(needs: OperateRunsNeeds) {
  const { activeMemberOperates, operateScript, brains, events, logTelemetry } = needs
  /** From the request to its answer, which is longer than the process is listed. */
  const inFlight = new Set<string>()

  const activeMemberOperateFor = (root: string, slug: string, runId?: string) =>
    memberRunIn(activeMemberOperates, root, slug, runId)

  async function runMemberOperate(sender: Sender, tick: OperateTick): Promise<MemberOperateResult> {
    const { root, slug, options } = tick
    const key = memberOperateKey(root, slug)
    if (inFlight.has(key)) return alreadyRunning(slug)
    inFlight.add(key)
    try {
      const executes = options.execute !== false
      if (executes) await clearMemberStopRequest(root, slug)
      const wallSeconds = Math.min(Math.max(finiteNumber(options.maxWallSeconds) || 900, 30), 1800)
      const args = [
        ...[slug, '--json'],
        ...(executes ? ['--execute', '--confirm-autonomy-policy'] : []),
        ...(await engineArguments(brains, root, slug, options)),
        ...(options.forceWake === true || options.force === true ? ['--force'] : []),
        ...['--max-wall', String(wallSeconds)],
      ]
      // A removal that began during these waits has found no run to stop.
      if (needs.isLocked(root, slug)) return refuse(BEING_REMOVED)
      const end = await capture(sender, tick, args, wallSeconds).catch(error => ({ error: messageOf(error) }))
      return answerOf(end)
    } finally {
      inFlight.delete(key)
    }
  }

  /** Rejects when there is no process. */
  async function capture(sender: Sender, tick: OperateTick, args: string[], wallSeconds: number) {
    const { root, slug, script } = tick
    const startedAt = Date.now()
    const run = { slug, projectPath: root, runId: newMemberRunId('operate', slug, startedAt) }
    const tell = (news: Pick<MemberOperateEvent, 'type' | 'line' | 'code' | 'signal' | 'outcome'>) =>
      events.sendMemberOperateEvent(sender, { ...run, ...news })

    const child = operateScript.spawn(root, script, args)
    activeMemberOperates.set(run.runId, { child, slug, projectPath: root, startedAt })
    tell({ type: 'started', line: `Started one ${slug} tick.` })
    const backstop = setTimeout(() => child.kill('SIGTERM'), (wallSeconds + BACKSTOP_SECONDS) * 1000)
    const [stdout, stderr] = [keepTail(child.stdout, STDOUT_KEPT), keepTail(child.stderr, STDERR_KEPT)]
    let progressEvents = 0
    const hooks = { suppressRaw: true, onProgress: () => progressEvents++ }
    events.streamMemberLoopLines(child, 'stdout', sender, run, hooks)
    events.streamMemberLoopLines(child, 'stderr', sender, run, hooks)

    const { code, signal } = await new Promise<TickEnd>((resolve, reject) => {
      child.on('close', (code, signal) => resolve({ code, signal }))
      child.on('error', error => {
        tell({ type: 'error', line: error.message })
        reject(error)
      })
    }).finally(() => {
      clearTimeout(backstop)
      activeMemberOperates.delete(run.runId)
    })
    const durationMs = Date.now() - startedAt
    logTelemetry('member_work_card', {
      ok: code === 0,
      exitCode: code,
      aborted: Boolean(signal),
      progressEvents,
      durationMs,
    })
    const line = signal ? `${slug} tick stopped (${signal}).` : `${slug} tick finished (code ${code ?? 0}).`
    const receipt = payloadIn(stdout())
    const outcome = isRecord(receipt) ? memberRunFinalOutcome({ receipt, durationMs }) : undefined
    tell({ type: 'exit', code, signal, line, outcome })
    return { code, signal, stdout: stdout(), stderr: stderr() }
  }

  /** Doesn't wait: the script stops its engine and writes its receipt first. */
  function stopMemberOperate(root: string, slug: string, runId?: string) {
    const found = activeMemberOperateFor(root, slug, runId)
    if (!found) return { ...refuse('member operate not running'), code: 'not_running' }
    found.run.child.kill('SIGTERM')
    return { ok: true, runId: found.runId }
  }

  return { activeMemberOperateFor, runMemberOperate, stopMemberOperate }
}

const alreadyRunning = (slug: string): MemberOperateResult => ({
  ...refuse(`${slug} is already running a tick.`),
  code: 'already_running',
  reason: 'already-running',
  status: 'already_running',
  member: slug,
})

function answerOf({ code, signal, error, stdout = '', stderr = '' }: TickEnd): MemberOperateResult {
  const printed = payloadIn(stdout) ?? payloadIn(stderr)
  const payload = recordOf(printed)
  const receiptPath = firstText(payload, ['receipt_path', 'receiptPath']) || null
  if (code === 0) {
    if (!isRecord(printed)) return refuse('invalid member-operate output')
    return { ...payload, ok: payload.ok !== false, receiptPath }
  }
  const why = [payload.reason, payload.error, error, withoutProgress(stderr), stdout]
  return {
    ...payload,
    ...refuse(
      why.map(text => textOf(text).trim()).find(Boolean) ?? `member operate exited ${code ?? signal}`,
    ),
    status: textOf(payload.status) || (signal === 'SIGTERM' ? 'timed_out' : 'failed'),
    receiptPath,
  }
}

/** The script prints its payload over many lines, and a program that it loads may have printed before it. */
const payloadIn = (output: string) => parseTrailingJsonObject(output) ?? parseLastJsonLine(output)

/** The window has shown those lines, and they don't say what went wrong. */
const withoutProgress = (output: string) =>
  output
    .split('\n')
    .filter(line => !line.startsWith(MEMBER_OPERATE_PROGRESS_PREFIX))
    .join('\n')
