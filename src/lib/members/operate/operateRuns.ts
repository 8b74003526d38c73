/** One tick of a member, started by the person: its progress goes to their window, its last word is the answer. */
import type { MemberOperateEvent, MemberOperateResult } from '../../../types'
import { refuse } from '../../base/answers'
import { sleep } from '../../base/async/sleep'
import { messageOf } from '../../base/errors'
import { type Fields, finiteNumber, firstText, hasText, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { parseLastJsonLine, parseTrailingJsonObject } from '../../base/json/trailingJson'
import { keepNewest } from '../../base/process/runProcessCapture'
import { ENGINE_LINE, pickErrorLine } from '../../chat/startFailure'
import { isMemberOperateProgress } from '../../memberRuns/memberRuns'
import { EXIT_AFTER_SIGTERM } from '../../memberRuns/tick/command/interruption'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { type HandoffRecord, handoffPath, newHandoffRecord, saveRecord } from '../handoff/handoffRecord'
import type { HandoffRunNeeds } from '../handoff/handoffRun'
import { FRONT_DOOR_SLUG } from '../identity'
import type { ActiveRuns, MemberRun } from '../loops/activeRuns'
import { type EngineChoosers, engineArguments } from '../loops/engineArguments'
import type { RunEvents, Sender } from '../loops/runEvents'
import { clearMemberStopRequest } from '../loops/stopRequest'
import type { Worker } from '../loops/worker'
import { memberRunFinalOutcome } from '../runChat/outcome'
import type { StartWork } from '../startWork'
import type { OperateScript } from './operateScript'

/** The script keeps its own limit; this much later it is told to end. */
const BACKSTOP_SECONDS = 10
const BUSY_PAUSE_MS = 10_000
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
  memberRuns: ActiveRuns
  startWork: StartWork
  operateScript: Pick<OperateScript, 'launch'>
  brains: EngineChoosers
  events: RunEvents
  /** Every window shows the run's card, and it ends also when the one that started it has gone. */
  chat: HandoffRunNeeds['chat']
  logTelemetry: LogTelemetry
}

export type OperateRuns = ReturnType<typeof createOperateRuns>

export function createOperateRuns(needs: OperateRunsNeeds) {
  const { memberRuns, operateScript, brains, events, chat, logTelemetry } = needs

  const activeTick = (root: string, slug: string, runId?: string) => {
    const run = memberRuns.find(root, slug, { kinds: ['tick'], runId })
    return run?.child && run
  }

  async function runMemberOperate(sender: Sender, tick: OperateTick): Promise<MemberOperateResult> {
    const { root, slug, options } = tick
    if (hasText(options.ask)) return runAskedWork(sender, tick, options.ask)
    const run = memberRuns.take({ kind: 'tick', root, slug })
    return run ? runTaken(sender, tick, run) : alreadyRunning(slug)
  }

  /** Work that the person has given in words is never refused: it waits its turn. */
  async function runAskedWork(sender: Sender, tick: OperateTick, ask: string): Promise<MemberOperateResult> {
    const { root, slug } = tick
    const record = newHandoffRecord(FRONT_DOOR_SLUG, slug, ask)
    await saveRecord(root, record)
    // Only now: who is put to sleep while the work waits stays asleep.
    clearMemberStopRequest(root, slug)
    for (;;) {
      const run = await memberRuns.takeInTurn({ kind: 'tick', root, slug })
      const answer = run ? await runTaken(sender, { ...tick, record }, run) : CALLED_OFF
      if (answer.reason !== 'member_already_running') {
        const { status, text } = memberRunFinalOutcome({ receipt: answer, durationMs: 0 })
        const finished_at = new Date().toISOString()
        // The answer tells it all the same.
        await saveRecord(root, record, { status, text, finished_at }).catch(() => {})
        return answer
      }
      // A process of somebody else has the member.
      await sleep(BUSY_PAUSE_MS)
    }
  }

  async function runTaken(
    sender: Sender,
    tick: OperateTick & { record?: HandoffRecord },
    run: MemberRun,
  ): Promise<MemberOperateResult> {
    const { root, slug, script, options, record } = tick
    const isDry = options.execute === false
    const start = await needs.startWork(run, { page: sender, isDry, hasWaited: !!record }, async () => {
      const wallSeconds = Math.min(Math.max(finiteNumber(options.maxWallSeconds) || 900, 30), 1800)
      const args = [
        ...[slug, '--json'],
        ...(isDry ? [] : ['--execute', '--confirm-autonomy-policy']),
        ...(await engineArguments(brains, root, slug, options)),
        ...(options.forceWake === true || options.force === true ? ['--force'] : []),
        ...['--max-wall', String(wallSeconds)],
        ...(record ? ['--handoff-file', handoffPath(root, record.id)] : []),
      ]
      return operateScript.launch(script, args, wallSeconds + BACKSTOP_SECONDS)
    })
    if (!start.ok) return start
    return answerOf(
      await capture(sender, run, start.child, tick).catch(error => ({ error: messageOf(error) })),
    )
  }

  /** Rejects when there was no process. */
  async function capture(
    sender: Sender,
    { runId }: MemberRun,
    child: Worker,
    { root, slug, options }: OperateTick,
  ) {
    const startedAt = Date.now()
    const run = { slug, projectPath: root, runId }
    const ask = textOf(options.ask)
    const tell = (news: Pick<MemberOperateEvent, 'type' | 'line' | 'code' | 'signal' | 'outcome' | 'ask'>) =>
      events.sendMemberOperateEvent(sender, { ...run, ...news })

    let hasBegun = false
    function begin(): void {
      if (hasBegun) return
      hasBegun = true
      void chat.runStarted({ root, slug, runId, startedAt, goal: ask.split('\n')[0] })
      tell({ type: 'started', line: `Started one ${slug} tick.`, ask: ask || undefined })
    }
    // Work that waits its turn may find the member taken, again and again, and says nothing then.
    if (!ask) begin()
    const [stdout, stderr] = [keepNewest(child.stdout, STDOUT_KEPT), keepNewest(child.stderr, STDERR_KEPT)]
    let progressEvents = 0
    for (const stream of ['stdout', 'stderr'] as const)
      events.streamMemberLoopLines(child, stream, sender, run, {
        suppressRaw: true,
        onProgress(progress) {
          begin()
          progressEvents++
          chat.runProgress(runId, progress)
        },
        onLine(line) {
          if (stream === 'stdout' || ENGINE_LINE.test(line)) return
          begin()
          chat.runError(runId, line)
        },
      })

    const { code, signal } = await new Promise<TickEnd>((resolve, reject) => {
      child.on('close', (code, signal) => resolve({ code, signal }))
      child.on('error', error => {
        begin()
        chat.runError(runId, error.message)
        void chat.runClosed(runId)
        tell({ type: 'error', line: error.message })
        reject(error)
      })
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
    if (recordOf(receipt).reason !== 'member_already_running') begin()
    const outcome = await chat.runClosed(runId, { code, signal, receipt })
    if (hasBegun) tell({ type: 'exit', code, signal, line, outcome: outcome ?? undefined })
    return { code, signal, stdout: stdout(), stderr: stderr() }
  }

  /** Doesn't wait: the script stops its engine and writes its receipt first. */
  function stopMemberOperate(root: string, slug: string, runId?: string) {
    const found = activeTick(root, slug, runId)
    if (!found) return refuse('member operate not running', 'not_running')
    found.child?.kill('SIGTERM')
    return { ok: true, runId: found.runId }
  }

  return { activeTick, runMemberOperate, stopMemberOperate }
}

const CALLED_OFF: MemberOperateResult = { ...refuse('Stopped before this could begin.'), status: 'stopped' }

const alreadyRunning = (slug: string): MemberOperateResult => ({
  ...refuse(`${slug} is already running a tick.`, 'already_running'),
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
  const why = [payload.reason, payload.error, error, pickErrorLine(withoutProgress(stderr)), stdout]
  const isStopped = signal !== null || code === EXIT_AFTER_SIGTERM
  const silent = isStopped ? 'Stopped before finishing.' : `member operate exited ${code}`
  return {
    ...payload,
    ...refuse(why.map(text => textOf(text).trim()).find(Boolean) ?? silent),
    status: textOf(payload.status) || (signal === 'SIGTERM' ? 'timed_out' : 'failed'),
    receiptPath,
  }
}

/** The script prints its payload over many lines, and a program that it loads may have printed before it. */
const payloadIn = (output: string) => parseTrailingJsonObject(output) ?? parseLastJsonLine(output)

const withoutProgress = (output: string) => output.split('\n').filter(line => !isMemberOperateProgress(line))
