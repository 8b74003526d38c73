/** Runs one program of a setup, within its limits, until it ends or the setup is cancelled. */

import { MINUTE_MS } from '../../base/durations'
import { codeOf, messageOf } from '../../base/errors'
import { type Fields, finiteNumber, textOf } from '../../base/json/fields'
import type { Launch, LaunchPlan } from '../helper/launchPlans'
import { keepLastLine, readEvents } from '../helper/protocol'

export const HOME_SETUP_LIMITS = {
  versionMs: 15_000,
  pythonMs: 10 * MINUTE_MS,
  venvMs: 2 * MINUTE_MS,
  pipMs: 20 * MINUTE_MS,
  /** A download may take any time as long as it makes progress. */
  downloadStallMs: 3 * MINUTE_MS,
  probeMs: 60_000,
  loadMs: 3 * MINUTE_MS,
  killGraceMs: 5000,
  /** For stopping an answer: the helper can't react while it reads a long prompt. */
  cancelMs: 20_000,
}

export type SetupLimits = typeof HOME_SETUP_LIMITS

const HOME_STOP_WORDS = {
  cancelled: 'stopped',
  timeout: 'took too long and was stopped',
  stalled: 'the download stopped moving and was stopped',
}

type StopReason = keyof typeof HOME_STOP_WORDS
type FailureReason =
  StopReason | 'uv-missing' | 'uv-too-old' | 'uv-download' | 'busy' | 'load-check' | 'failed'

/** The person sees the reason. The message is for the local log. */
export class SetupFailure extends Error {
  readonly reason: FailureReason
  /** The part that the helper named as faulty. */
  readonly part: string

  constructor(reason: FailureReason, message: string, part = '') {
    super(message.slice(0, 500))
    this.reason = reason
    this.part = part
  }
}

export const setupFailureOf = (thrown: unknown): SetupFailure =>
  thrown instanceof SetupFailure ? thrown : new SetupFailure('failed', messageOf(thrown, 'setup failed'))

export const cancelledFailure = () => new SetupFailure('cancelled', HOME_STOP_WORDS.cancelled)

export interface StepOptions {
  signal: AbortSignal
  limitMs?: number
  /** The longest time without progress. */
  stallMs?: number
  /** Called for every event except errors. */
  onEvent?: (event: Fields) => void
  onOutput?: (text: string) => void
  /** The failure to report if the program doesn't exist. */
  ifMissing?: SetupFailure
}

/** Rejects with a `SetupFailure`, but only once the program has ended. */
export type RunStep = (plan: LaunchPlan, options: StepOptions) => Promise<void>

export function createStepRunner(launch: Launch): RunStep {
  async function run(plan: LaunchPlan, { signal, limitMs, stallMs, onEvent, onOutput }: StepOptions) {
    if (signal.aborted) throw cancelledFailure()
    const [name] = plan.args
    const { child, end } = launch(plan)
    const lastErrorLine = keepLastLine(child.stderr)
    let stoppedFor: StopReason | undefined
    let errorEvent: Fields | undefined
    let mostDone = 0

    function stop(reason: StopReason): void {
      stoppedFor ??= reason
      void end()
    }
    const cancel = () => stop('cancelled')
    const limit = limitMs ? setTimeout(stop, limitMs, 'timeout') : undefined
    const stall = stallMs ? setTimeout(stop, stallMs, 'stalled') : undefined
    signal.addEventListener('abort', cancel)

    child.stdin.on('error', () => {}).end()
    readEvents(child.stdout, event => {
      const done = event.type === 'progress' ? (finiteNumber(event.done) ?? 0) : 0
      if (done > mostDone) stall?.refresh()
      mostDone = Math.max(mostDone, done)
      if (event.type === 'error') errorEvent = event
      else onEvent?.(event)
    })
    if (onOutput) child.stdout.on('data', onOutput)

    const code = await new Promise((resolve, reject) =>
      child.on('error', reject).on('close', resolve),
    ).finally(() => {
      clearTimeout(limit)
      clearTimeout(stall)
      signal.removeEventListener('abort', cancel)
    })
    if (stoppedFor) throw new SetupFailure(stoppedFor, `${name} ${HOME_STOP_WORDS[stoppedFor]}`)
    if (code === 0) return
    const error = errorEvent
      ? textOf(errorEvent.error) || 'failed'
      : lastErrorLine() || `${name} exited ${code}`
    throw new SetupFailure('failed', error, textOf(errorEvent?.part))
  }

  return (plan, options) =>
    run(plan, options).catch(thrown => {
      throw (codeOf(thrown) === 'ENOENT' && options.ifMissing) || setupFailureOf(thrown)
    })
}
