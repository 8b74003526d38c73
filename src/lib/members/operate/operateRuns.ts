/** One tick of a member, started by the person: its progress goes to their window, its last word is the answer. */
import type { MemberOperateEvent, MemberOperateResult } from '../../../types'
import { refuse } from '../../base/answers'
import { sleep } from '../../base/async/sleep'
import { type Fields, finiteNumber, firstText, hasText, textOf } from '../../base/json/fields'
import { pickErrorLine } from '../../chat/startFailure'
import { leaseHolders } from '../../memberRuns/lease/leaseHolders'
import { EXIT_AFTER_SIGTERM } from '../../memberRuns/receipt/tickEnding'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { type HandoffRecord, handoffPath, newHandoffRecord, saveRecord } from '../handoff/handoffRecord'
import { FRONT_DOOR_SLUG } from '../identity'
import type { ActiveRuns, MemberRun } from '../loops/activeRuns'
import { type EngineChoosers, engineArguments } from '../loops/engineArguments'
import type { RunEvents, Sender } from '../loops/runEvents'
import { clearMemberStopRequest } from '../loops/stopRequest'
import { memberRunFinalOutcome } from '../runChat/outcome'
import type { StartTick, TickEnd } from './startTick'

/** The script keeps its own limit; this much later it is told to end. */
const BACKSTOP_SECONDS = 10
const BUSY_PAUSE_MS = 10_000

export interface OperateTick {
  root: string
  slug: string
  /** As the window sent them. */
  options: Fields
}

export interface OperateRunsNeeds {
  memberRuns: ActiveRuns
  startTick: StartTick
  brains: EngineChoosers
  events: RunEvents
  logTelemetry: LogTelemetry
}

export type OperateRuns = ReturnType<typeof createOperateRuns>

export function createOperateRuns(needs: OperateRunsNeeds) {
  const { memberRuns, brains, events, logTelemetry } = needs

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
    // Only now: who is put to sleep while the work waits stays asleep.
    clearMemberStopRequest(root, slug)
    for (;;) {
      const run = await memberRuns.takeInTurn({ kind: 'tick', root, slug })
      const answer = run ? await runTaken(sender, tick, run, record) : CALLED_OFF
      if (answer.reason !== HELD && answer.code !== HELD) {
        const { status, text } = memberRunFinalOutcome({ receipt: answer, durationMs: 0 })
        const finished_at = new Date().toISOString()
        // `answer` tells the outcome too.
        await saveRecord(root, record, { status, text, finished_at }).catch(() => {})
        return answer
      }
      await sleep(BUSY_PAUSE_MS)
    }
  }

  async function runTaken(
    sender: Sender,
    { root, slug, options }: OperateTick,
    run: MemberRun,
    record?: HandoffRecord,
  ): Promise<MemberOperateResult> {
    const { runId } = run
    const ask = textOf(options.ask)
    const isDry = options.execute === false
    const startedAt = Date.now()
    const tell = (news: Pick<MemberOperateEvent, 'type' | 'line' | 'code' | 'signal' | 'outcome' | 'ask'>) =>
      events.sendMemberOperateEvent(sender, { slug, projectPath: root, runId, ...news })
    const start = await needs.startTick(run, { page: sender, isDry, hasWaited: !!record }, async () => {
      if (record) {
        if ((await leaseHolders(root)).includes(slug))
          return refuse('Another process has the teammate.', HELD)
        await saveRecord(root, record)
      }
      const wallSeconds = Math.min(Math.max(finiteNumber(options.maxWallSeconds) || 900, 30), 1800)
      const args = [
        ...(isDry ? [] : ['--execute', '--confirm-autonomy-policy']),
        ...(await engineArguments(brains, root, slug, options)),
        ...(options.forceWake === true || options.force === true ? ['--force'] : []),
        ...['--max-wall', String(wallSeconds)],
        ...(record ? ['--handoff-file', handoffPath(root, record.id)] : []),
      ]
      return { args, longestSeconds: wallSeconds + BACKSTOP_SECONDS, goal: ask.split('\n')[0] }
    })
    if (!start.ok) return start
    tell({ type: 'started', line: `Started one ${slug} tick.`, ask: ask || undefined })
    const end = await start.ended
    const { code, signal, error, progressEvents, outcome } = end
    logTelemetry('member_work_card', {
      ok: code === 0,
      exitCode: code,
      aborted: Boolean(signal),
      progressEvents,
      durationMs: Date.now() - startedAt,
    })
    const line = signal ? `${slug} tick stopped (${signal}).` : `${slug} tick finished (code ${code ?? 0}).`
    tell(
      error
        ? { type: 'error', line: error }
        : { type: 'exit', code, signal, line, outcome: outcome ?? undefined },
    )
    return answerOf(end)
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

/** How a tick answers when another process has the member. */
const HELD = 'member_already_running'

const CALLED_OFF: MemberOperateResult = { ...refuse('Stopped before this could begin.'), status: 'stopped' }

const alreadyRunning = (slug: string): MemberOperateResult => ({
  ...refuse(`${slug} is already running a tick.`, 'already_running'),
  reason: 'already-running',
  status: 'already_running',
  member: slug,
})

function answerOf({ code, signal, error, errorLines, receipt }: TickEnd): MemberOperateResult {
  const payload = receipt ?? {}
  const receiptPath = firstText(payload, ['receipt_path', 'receiptPath']) || null
  if (code === 0) {
    if (!receipt) return refuse('invalid member-operate output')
    return { ...payload, ok: payload.ok !== false, receiptPath }
  }
  const isStopped = signal !== null || code === EXIT_AFTER_SIGTERM
  // What a stopped tick has printed isn't why it ended.
  const printed = isStopped ? 'Stopped before finishing.' : pickErrorLine(errorLines)
  const why = [payload.reason, payload.error, error, printed, `member operate exited ${code}`]
  return {
    ...payload,
    ...refuse(why.map(text => textOf(text).trim()).find(Boolean)!),
    status: textOf(payload.status) || (signal === 'SIGTERM' ? 'timed_out' : 'failed'),
    receiptPath,
  }
}
