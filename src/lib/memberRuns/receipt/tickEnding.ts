/**
 * How a tick ended, as one code, and what the code means to all who tell of it. A tick writes its code into its receipt.
 * Older receipts, and those of the command-line tool's loop, are read by what else they say. Pages use this too.
 */
import { tellsOfMissingProgram } from '../../base/errors'
import { type Fields, firstText, recordOf, textOf } from '../../base/json/fields'
import { rejectedMemberModel, usageLimitHit } from '../../members/brain/engineHolds'
import { engineWorked, isBudgetStop, isOperateReceipt } from './tickReceipt'

/** The status of a tick that was told to end while no engine worked. It leaves no receipt. */
export const EXIT_AFTER_SIGTERM = 143

interface Meaning {
  /** Of the run's card. */
  status: 'done' | 'nothing' | 'waiting' | 'failed' | 'stopped'
  /** Where the status says too little. */
  label?: string
  /** Why no engine was started, after "because". */
  held?: string
  /** To a member who keeps working. Without it, the run leaves their record as it was. */
  counts?: 'progress' | 'no_progress' | 'failed' | 'needs_you' | 'stopped'
}

const NOTHING_READY = 'there was nothing ready to work on'
const OTHERS_CREDITS = 'it would use your Nuvro credits, and you haven’t switched it on yourself'

const MEANINGS = {
  changed: { status: 'done', counts: 'progress' },
  nothing_changed: { status: 'nothing', counts: 'no_progress' },
  /** The receipt doesn't say whether anything has changed. */
  worked: { status: 'nothing', counts: 'progress' },
  planned: { status: 'nothing' },

  needs_person: { status: 'waiting', counts: 'needs_you' },
  model_refused: { status: 'waiting', counts: 'needs_you' },

  asleep: { status: 'stopped', held: 'they were put to sleep', counts: 'stopped' },
  busy: { status: 'nothing', held: 'it is already working on something', counts: 'no_progress' },
  costs_others: { status: 'nothing', held: OTHERS_CREDITS, counts: 'no_progress' },
  idle: { status: 'nothing', held: NOTHING_READY, counts: 'no_progress' },
  waits: { status: 'nothing', held: NOTHING_READY },
  no_money: { status: 'nothing', held: 'its daily spend limit allows no run now' },
  money_unknown: { status: 'nothing', held: 'its spending could not be checked' },
  engine_at_limit: { status: 'nothing', held: 'its engine is at a usage limit' },
  engine_unreachable: { status: 'nothing', held: 'its engine could not be reached' },

  stopped: { status: 'stopped', counts: 'stopped' },
  out_of_time: { status: 'failed', label: 'Ran out of time', counts: 'progress' },
  out_of_money: { status: 'failed', label: 'Spend limit reached', counts: 'progress' },
  rate_limited: { status: 'failed', label: 'Out of usage' },
  out_of_usage: { status: 'failed', label: 'Out of usage', counts: 'failed' },
  model_lost: { status: 'failed', label: 'Model unavailable', counts: 'failed' },
  signed_out: { status: 'failed', label: 'Signed out', counts: 'failed' },
  not_installed: { status: 'failed', label: 'Not installed', counts: 'failed' },
  blocked: { status: 'failed', counts: 'no_progress' },
  failed: { status: 'failed', counts: 'failed' },
} satisfies Record<string, Meaning>

export type TickEnding = keyof typeof MEANINGS

export function endingOf(found: unknown): Meaning & { code: TickEnding } {
  const receipt = recordOf(found)
  const written = isOperateReceipt(receipt) ? textOf(receipt.ending) : ''
  const code = Object.hasOwn(MEANINGS, written) ? (written as TickEnding) : readEnding(receipt)
  return { code, ...MEANINGS[code] }
}

const SIGNED_OUT =
  /^(?:error: )?not (?:logged|signed) in\b|please run \/?(?:\w+ )?login|\bunexpected status 401\b/im

/** The first sign that the receipt shows decides. */
function readEnding(receipt: Fields): TickEnding {
  const { ok, reason, useful_change, needs_user, blocked_on_human } = receipt
  const { output, error, stderr } = recordOf(receipt.agent)
  const status = firstText(receipt, ['status', 'state']).trim().toLowerCase()
  const hasFailed = ok === false || /failed|error/.test(status)
  const signs: [shows: unknown, code: TickEnding][] = [
    [hasLostModel(receipt, hasFailed), 'model_lost'],
    [rejectedMemberModel(receipt), 'model_refused'],
    [needs_user === true || blocked_on_human === true, 'needs_person'],
    [/needs[ _-]?(?:you|user)|blocked[ _-]?on[ _-]?human/.test(status), 'needs_person'],
    [reason === 'operator_stopped' && !engineWorked(receipt), 'asleep'],
    [reason === 'operator_stopped' || /stopped|paused/.test(status), 'stopped'],
    [status === 'rate_limited', 'rate_limited'],
    [/timed[ _-]?out/.test(status), isBudgetStop(reason) ? 'out_of_money' : 'out_of_time'],
    [usageLimitHit(receipt), 'out_of_usage'],
    [hasFailed && SIGNED_OUT.test([error, output, stderr].map(textOf).join('\n')), 'signed_out'],
    [hasFailed && tellsOfMissingProgram(textOf(error)), 'not_installed'],
    [/blocked/.test(status), 'blocked'],
    [hasFailed, 'failed'],
    [reason === 'member_already_running', 'busy'],
    [reason === 'switched_on_by_another', 'costs_others'],
    [status === 'budget_hold', reason === 'budget_exceeded' ? 'no_money' : 'money_unknown'],
    [status === 'deferred', reason === 'rate_limit' ? 'engine_at_limit' : 'engine_unreachable'],
    [/^(?:idle|no_?op|skipped)$/.test(status), 'idle'],
    [/^wait(?:ing)?$/.test(status), 'waits'],
    [status === 'live_proof', 'worked'],
    [useful_change === true, 'changed'],
    [useful_change === false, 'nothing_changed'],
    [/^(?:operated|completed|worked)$/.test(status), 'worked'],
  ]
  return signs.find(([shows]) => shows)?.[1] ?? 'planned'
}

/** Nobody is there to choose another model, so such a run fails instead of waiting. */
function hasLostModel(receipt: Fields, hasFailed: boolean): unknown {
  const { keep_working, brain, rejected_model, needs_user, preferred_engine_hold } = receipt
  if (keep_working !== true || recordOf(brain).model_source === 'nuvro_credit_fallback') return false
  return (rejected_model && needs_user !== true) || (hasFailed && preferred_engine_hold)
}
