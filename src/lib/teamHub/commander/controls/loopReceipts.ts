/** The answers to the commands that run the team's loop, hold it, or ask about a run that lasts. */

import type { Result, TeamHubLoopControlState, TeamLoopPulse } from '../../../../types'
import { type Fields, textOf } from '../../../base/json/fields'
import { pluralize } from '../../../base/text/pluralize'
import { passOutcome, withWayOut } from '../../loop/passOutcome'
import { joinParts } from '../../model/shared/text'
import type { SupervisorDecision } from '../supervisor/boundary'
import type { CommanderSupervisor } from '../supervisor/record'
import { cut } from '../text'
import { facts, receiptCard, shortError, shortPath } from './receiptCard'

type Path = string | null

export type DurationStatus = Result<
  Partial<{
    found: boolean
    running: boolean
    receiptPath: Path
    cadenceReceiptPath: Path
    cadenceExecutedCount: number
    cadenceTicks: number
    ticks: number
  }>
>

/** `pulse` tells how the newest run went, in the same words as the hub. */
export function durationStatusReceipt(status: DurationStatus, pulse?: TeamLoopPulse): string {
  const {
    ok,
    error,
    found,
    running,
    cadenceReceiptPath: cadence,
    cadenceExecutedCount: executed = 0,
  } = status
  const hasFailed = pulse?.recentTicks[0]?.ok === false
  const outcome = found && pulse?.lastTickAt && withWayOut({ ...pulse, error: pulse.reason })
  const [state, next] = !ok
    ? ['status check failed', `repair status reader: ${shortError(error)}`]
    : !found
      ? ['no duration loop found', 'start a duration loop first with run for N minutes']
      : running
        ? ['duration loop running', 'keep watching the cadence log and ask status again']
        : cadence
          ? [
              hasFailed ? 'duration loop ended' : 'duration proof ready',
              `duration proof rolled up; ${status.cadenceTicks ?? status.ticks ?? 0} ticks, executed ${executed}`,
            ]
          : [
              'duration loop ended',
              'it ended before its first pass was finished, so there is no cadence receipt; start it again with run for N minutes',
            ]
  const receipts = joinParts(
    [
      facts({ 'Start receipt': shortPath(status.receiptPath) }),
      cadence
        ? `Cadence receipt: ${shortPath(cadence)}; executed ${executed}.`
        : running && 'Cadence receipt pending.',
    ],
    ' ',
  )
  return receiptCard({
    intro: joinParts(['Duration loop status.', outcome], ' '),
    action: 'checked duration receipt',
    state,
    next,
    proof: ok ? (found ? receipts : 'No duration start receipt found.') : error || 'status unavailable',
    decision: ok && !running && cadence && !hasFailed ? 'next' : 'wait',
  })
}

export type DurationStop = Result<
  Partial<{
    found: boolean
    stopped: boolean
    receiptPath: Path
    startReceiptPath: Path
    pid: number | null
    signal: string | null
  }>
>

export function durationStopReceipt(answer: DurationStop): string {
  const { ok, error, found, stopped } = answer
  const [state, next] = !ok
    ? ['stop failed', `repair stop control: ${shortError(error)}`]
    : stopped
      ? ['duration loop stopped', 'ask duration status to confirm final proof rollup']
      : found
        ? [
            'duration loop already idle',
            'no active duration process to stop; ask duration status for latest proof',
          ]
        : ['no duration loop found', 'start a duration loop before stopping it']
  const written = facts({
    'Stop receipt': shortPath(answer.receiptPath),
    'Start receipt': shortPath(answer.startReceiptPath),
    Pid: answer.pid,
    Signal: answer.signal,
  })
  return receiptCard({
    intro: 'Duration loop stop.',
    action: stopped ? 'stopped duration process' : 'checked duration process',
    state,
    next,
    proof: ok ? written || 'No stop receipt written.' : error || 'stop unavailable',
    decision: 'stop',
  })
}

export function loopSwitchReceipt({
  ok,
  error,
  paused,
  receiptPath,
}: Partial<TeamHubLoopControlState>): string {
  const hasFailed = ok === false
  const action = paused ? 'paused the loop' : 'resumed the loop'
  return receiptCard({
    intro: 'Loop control.',
    action: hasFailed ? 'checked the loop' : action,
    state: hasFailed ? 'nothing changed' : paused ? 'no new work starts' : 'it may start work that is due',
    next: hasFailed
      ? `try again: ${shortError(error)}`
      : `say "${paused ? 'resume' : 'pause'} the loop" to change that`,
    proof: facts({ 'Control receipt': shortPath(receiptPath) }) || 'none',
    decision: hasFailed ? 'stop' : paused ? 'wait' : 'next',
  })
}

/** The answer of a pass, a cadence or a lasting run's start. */
export type Heartbeat = Result<
  Partial<{
    mode: string
    ticks: number
    ticksRequested: number
    minutes: number
    infinite: boolean
    pid: number
    selectedCount: number
    executedCount: number
    receiptPath: string
    actions: Fields[]
    failedActions: Fields[]
    skippedActions: Fields[]
    isBusy: boolean
    paused: boolean
  }>
>

const HOLDS = {
  wait: ['waiting', 'hold the current boundary and keep watching proof without starting duplicate work'],
  ask: ['needs human input', 'preserve the human gate and ask only for the missing decision'],
  stop: ['stopping point selected', 'stop replacing goals until the boundary is repaired or archived'],
} as const

export function supervisorControlReceipt(
  supervisor: CommanderSupervisor | null | undefined,
  decision: SupervisorDecision,
  heartbeat?: Heartbeat,
): string {
  const proof = cut(supervisor?.activeChild?.proof || supervisor?.proofQueue.at(-1), 180)
  const receipt = facts({ 'Heartbeat receipt': shortPath(heartbeat?.receiptPath) })
  return receiptCard({
    intro: `Supervisor control received: ${decision}.`,
    ...(decision === 'next'
      ? afterNext(supervisor, heartbeat)
      : { action: `accepted ${decision} control`, state: HOLDS[decision][0], next: HOLDS[decision][1] }),
    proof: joinParts(
      [proof || 'proof boundary not recorded yet', receipt],
      receipt && !/[.!?]$/.test(proof) ? '. ' : ' ',
    ),
    decision,
  })
}

/** The heartbeat's start or failure is told first, whatever the state of the proof. */
function afterNext(supervisor: CommanderSupervisor | null | undefined, heartbeat?: Heartbeat) {
  const action = 'accepted next control'
  if (heartbeat && !heartbeat.ok) {
    const next = `heartbeat check failed: ${shortError(heartbeat.error)}`
    return /\btimed out\b/.test(heartbeat.error ?? '')
      ? { action, state: 'not finished', next: `${next}; look at the work before you run it again` }
      : { action, state: 'nothing started', next }
  }

  const path = shortPath(heartbeat?.receiptPath)
  const withReceipt = (event: string, last: string) =>
    joinParts([event, path && `receipt ${path}`, last], '; ')
  const run = heartbeat && runOf(heartbeat)
  if (run) return { ...run, next: withReceipt(run.next, 'execution was explicitly requested') }

  const isDue = supervisor?.nextDecision === 'next'
  const state = isDue || supervisor?.activeChild?.state === 'proof-ready' ? 'proof ready' : 'waiting'
  if (!isDue)
    return { action, state, next: 'proof is not ready yet; wait or provide the missing proof target' }
  if (!heartbeat)
    return {
      action,
      state,
      next: 'the heartbeat can choose the next concrete lane; this control did not create duplicate work',
    }
  const selection = heartbeat.selectedCount
    ? `bounded heartbeat selected ${firstLane(heartbeat)}`
    : 'bounded heartbeat found no runnable lane'
  return {
    action,
    state,
    next: withReceipt(selection, 'no duplicate work was created by the control itself'),
  }
}

/** Undefined if a pass only looked. */
function runOf(heartbeat: Heartbeat) {
  const { mode, minutes = 0, infinite, pid, executedCount: executed = 0 } = heartbeat
  const ticks = heartbeat.ticks ?? heartbeat.ticksRequested ?? 0
  const fields = (action: string, state: string, next: string) => ({ action, state, next })
  if (pid && (minutes > 0 || infinite)) {
    const span = infinite
      ? 'until you say duration stop'
      : `for ${pluralize(minutes, 'minute')}; ${ticks || 1} ticks planned`
    return fields(
      'started duration loop',
      'duration loop started',
      `duration loop started ${span}; pid ${pid}`,
    )
  }
  const outcome = passOutcome(heartbeat)
  // Other parts follow.
  const trouble = withWayOut(outcome).replace(/\.$/, '')
  if (outcome.kind === 'busy')
    return fields(
      'checked the loop',
      'already at work',
      'another pass is at work, so nothing was started twice',
    )
  if (outcome.kind === 'paused')
    return fields(
      'checked the loop',
      'paused',
      'the loop is paused, so nothing ran; say "resume the loop" first',
    )
  if (mode !== 'execute' && executed === 0) return undefined

  const action = ticks > 1 ? 'started bounded cadence' : 'started bounded heartbeat'
  const withTrouble = (next: string) => joinParts([next, trouble], '; ')
  if (outcome.kind === 'failed') return fields(action, 'could not do its work', trouble)
  if (ticks > 1)
    return fields(
      action,
      'goal budget completed',
      withTrouble(`bounded cadence ran ${ticks} ticks; executed ${executed}`),
    )
  if (executed > 1) {
    const lanes = laneTitles(heartbeat).filter(Boolean).slice(0, 3).join('; ')
    const next = `bounded heartbeat started ${executed} independent lanes; executed ${executed}`
    return fields(
      'started parallel lanes',
      'parallel lanes started',
      withTrouble(lanes ? `${next}; lanes ${lanes}` : next),
    )
  }
  return executed > 0
    ? fields(action, 'next lane started', withTrouble(`bounded heartbeat started ${firstLane(heartbeat)}`))
    : fields(action, 'no lane started', 'bounded heartbeat ran but started no lane')
}

const laneTitles = ({ actions = [] }: Heartbeat) =>
  actions.map(({ title, commandText }) => textOf(title) || textOf(commandText).split('\n')[0])

const firstLane = (heartbeat: Heartbeat) => laneTitles(heartbeat)[0] || 'one next lane'
