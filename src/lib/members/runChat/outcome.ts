/** How a run ended, in a sentence that is true: "Done" is said only of a run that changed something durable. */
import { type Fields, firstText, listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { fileNameOf } from '../../base/text/fileName'
import { pluralize } from '../../base/text/pluralize'
import { signInPlace } from '../../chat/engineTurnError'
import { plainStartFailure } from '../../chat/startFailure'
import { EXIT_AFTER_SIGTERM, endingOf, type TickEnding } from '../../memberRuns/receipt/tickEnding'
import { safeWorkPhrase } from '../../memberRuns/story/safeWorkPhrase'
import { joinSentences, withoutEndMarks, withoutTaskReference } from '../../memberRuns/story/sentences'
import { plainWaitClause, receiptAsk, receiptWaitReason, waitsOn } from '../../memberRuns/story/waitReason'
import { howToIsolate, whyNotIsolated } from '../../memberRuns/worktree/isolationFailure'
import { engineLabel, modelSelectionOutcome, rejectedMemberModel } from '../brain/engineHolds'
import { MEMBER_RUN_OUTCOME_LABELS } from '../workCard/labels'
import { whyOnCredits } from './creditFallback'
import { asleepText, plainReason, sentence } from './runText'

/** A run that ends this soon has done no work, whatever its exit code. */
export const INSTANT_EXIT_MS = 1000

export interface MemberRunOutcome {
  status: keyof typeof MEMBER_RUN_OUTCOME_LABELS
  statusLabel: string
  text: string
  stopCode?: 'stopped_by_owner'
  failedToStart?: boolean
  /** Why it was paid in credits instead of running on its own engine: "Claude is at its limit". */
  onCreditsBecause?: string
  /** For whoever looks into the run, never shown. */
  failureReason?: string
  /** Why the run ended before an engine was started. */
  heldBecause?: string
  /** Completes "Waiting on you: ". */
  waitingOn?: string
  waitFix?: string
  waitCode?: 'goal_work_ended' | 'needs_owner' | 'ask' | 'model_unavailable'
  /** Trying again can't help until the person acts. */
  needsOwner?: boolean
}

export interface RunEnd {
  code?: number | null
  signal?: string | null
  receipt?: unknown
  durationMs: number
  stoppedByPerson?: boolean
  errorLine?: string
  errorFix?: string
  /** Of many ticks, each of which the desk tells by itself. */
  isLoop?: boolean
}

export function memberRunFinalOutcome(end: RunEnd): MemberRunOutcome {
  if (end.stoppedByPerson)
    return outcome('stopped', 'Stopped. You turned off work continuously.', { stopCode: 'stopped_by_owner' })
  if (end.isLoop && !end.code)
    return end.signal
      ? outcome('stopped', 'Stopped before finishing.')
      : outcome('done', 'Finished this wake loop.')
  return isRecord(end.receipt)
    ? withCredits(receiptOutcome(end.receipt, end.errorLine), whyOnCredits(end.receipt))
    : exitOutcome(end)
}

const withCredits = (result: MemberRunOutcome, because?: string): MemberRunOutcome =>
  because
    ? { ...result, onCreditsBecause: because, text: `${result.text} ${because}. This ran on Nuvro credits.` }
    : result

const outcome = (
  status: MemberRunOutcome['status'],
  text: string,
  details?: Partial<MemberRunOutcome>,
): MemberRunOutcome => ({ status, statusLabel: MEMBER_RUN_OUTCOME_LABELS[status], text, ...details })

/** For a run without a receipt: its teammate's checkout is left as it was. */
const KEPT = 'What was done until then is kept.'

const nothingChanged = (why: string) => `Nothing changed this run, because ${why}.`

function exitOutcome({ code, signal, durationMs, errorLine = '', errorFix }: RunEnd): MemberRunOutcome {
  if (signal || code === EXIT_AFTER_SIGTERM) return outcome('stopped', `Stopped before finishing. ${KEPT}`)
  const failedToStart = durationMs < INSTANT_EXIT_MS
  if (!failedToStart && code === 0)
    return outcome('nothing', nothingChanged('it ended without reporting any work'))
  const { what, fix, generic } = plainStartFailure(errorLine)
  const lead = failedToStart ? 'Failed to start' : 'Failed before it could report back'
  const text = `${generic ? lead : `${lead}: ${what}`}. ${fix || errorFix || (failedToStart ? 'Nothing changed.' : KEPT)}`
  return outcome('failed', text, { failedToStart, failureReason: errorLine.slice(0, 200) })
}

const TEXTS: Partial<Record<TickEnding, (receipt: Fields) => string>> = {
  changed: done,
  asleep: ({ member }) => asleepText(textOf(member)),
  stopped: () => 'Stopped before finishing.',
  out_of_time: () => 'Ran out of time before finishing. The next run picks up from here.',
  out_of_money: () => 'Used up what was left for today. The next run picks up from here.',
  out_of_usage: outOfUsage,
  rate_limited: outOfUsage,
  model_lost: ({ rejected_model, agent }) =>
    `${textOf(recordOf(rejected_model).model) || firstText(recordOf(agent), ['model', 'engine']) || 'The model'} is unavailable.`,
  signed_out({ agent }) {
    const engine = engineLabel(recordOf(agent).engine)
    return `${engine} is signed out. Sign in again in ${signInPlace(engine, 'Settings, under Engines')}.`
  },
  not_installed: ({ agent }) =>
    `${engineLabel(recordOf(agent).engine)} isn’t on this computer. Install it in Settings, under Engines, or choose another engine.`,
}

function receiptOutcome(receipt: Fields, errorLine?: string): MemberRunOutcome {
  const { code, status, label, held } = endingOf(receipt)
  if (code === 'model_refused') return modelSelectionOutcome(rejectedMemberModel(receipt)!)
  if (status === 'waiting') return waiting(receipt)
  // What the tick says itself knows more than its code: of a broken file, or of what the wake waits for.
  const said = textOf(receipt.blocked_reason) || (code === 'waits' ? whyItWaits(receipt) : '')
  const heldBecause = held && (plainReason(said) || held)
  const text =
    TEXTS[code]?.(receipt) ??
    (heldBecause && nothingChanged(heldBecause)) ??
    (status === 'failed' ? failed(receipt, errorLine) : unchanged(receipt))
  return outcome(status, text, { ...(label && { statusLabel: label }), heldBecause })
}

function whyItWaits(receipt: Fields): string {
  const reason = textOf(receipt.reason)
  if (reason !== 'wake_said_wait') return reason
  const cause = waitsOn(receipt)
  return cause && `it is paused on ${cause}`
}

function waiting(receipt: Fields): MemberRunOutcome {
  const wait = receiptWaitReason(receipt)
  const waitingOn =
    plainWaitClause(wait) ||
    plainReason(receiptAsk(receipt) || textOf(receipt.reason)) ||
    'it needs your answer before going on'
  return outcome('waiting', joinSentences(`Waiting on you: ${waitingOn}.`, wait?.fix), {
    waitingOn,
    waitFix: wait?.fix ?? '',
    waitCode: wait?.code ?? 'ask',
    needsOwner: wait?.needsOwner ?? false,
  })
}

function outOfUsage(receipt: Fields): string {
  const { agent, keep_working } = receipt
  const { engine, model } = recordOf(agent)
  const next =
    keep_working === true && engine !== 'nuvro'
      ? 'The next check can use Nuvro Fast.'
      : 'It can try again after the limit resets.'
  return `${engineLabel(engine, model)} is out of usage. ${changeUntilThen(receipt)} ${next}`
}

function failed(receipt: Fields, errorLine = ''): string {
  const { blocked_reason, early_exit, reason, agent, status } = receipt
  if (!blocked_reason && /^(?:exited |agent_exit_)\d+$/.test(textOf(reason)))
    return joinSentences('The engine stopped before reporting a result.', receiptChangeLine(receipt))
  const causes = [
    blocked_reason,
    recordOf(early_exit).reason,
    reason,
    recordOf(agent).error,
    errorLine,
    status,
  ]
  const why = plainReason(whyNotIsolated(receipt) || causes.map(textOf).find(Boolean) || '')
  return joinSentences(why ? `Failed: ${why}.` : 'Failed.', changeUntilThen(receipt), howToIsolate(receipt))
}

/** An engine that fails at the end has kept what it committed before. */
const changeUntilThen = (receipt: Fields) => receiptChangeLine(receipt) || 'Nothing changed.'

function done(receipt: Fields): string {
  const summary = safeWorkPhrase(recordOf(receipt.reflection).summary || receipt.summary, 240)
  const target = targetOf(receipt)
  const lead =
    receiptChangeLine(receipt) ||
    sentence(summary.replace(/^finished\b:?\s*/i, ''), 240) ||
    (target ? `Finished a piece of work on ${target}.` : 'Finished a piece of work.')
  return `Done. ${lead}`
}

function unchanged(receipt: Fields): string {
  const target = targetOf(receipt)
  const why = `${target ? `the work on ${target}` : 'it'} produced no saved change and no task update`
  const nextTry = safeTitle(recordOf(receipt.target_backoff).rotated_to) || 'a different angle'
  return `${nothingChanged(why)} Next run tries ${nextTry}.`
}

const FILES_NAMED = 3

/** What git and the task list show of the run, and how the person gets it; empty when they show nothing. */
function receiptChangeLine(receipt: Fields): string {
  const { run_progress, task_evidence_changed, execution_worktree, product_score } = receipt
  // What the score keeps is pushed to a branch of its own.
  const branch = product_score ? '' : textOf(recordOf(execution_worktree).branch)
  const commits = listOf(recordOf(run_progress).commits)
    .map(recordOf)
    .filter(({ kind }) => kind === 'real')
  const paths = commits.flatMap(({ real_paths }) => listOf(real_paths))
  const names = [...new Set(paths.map(path => fileNameOf(textOf(path))))].filter(Boolean)
  const more = names.length > FILES_NAMED ? ` and ${names.length - FILES_NAMED} more` : ''
  const count = pluralize(commits.length, 'saved change')
  const saved =
    names.length > 0
      ? `Changed ${names.slice(0, FILES_NAMED).join(', ')}${more} in ${count}.`
      : `Made ${count}.`
  return joinSentences(
    commits.length > 0 ? saved : '',
    commits.length > 0 && branch ? `It isn’t in the project yet: ask in a chat here to merge ${branch}.` : '',
    task_evidence_changed === true ? 'Moved its task forward.' : '',
  )
}

const targetOf = (receipt: Fields) =>
  safeTitle(withoutTaskReference(firstText(receipt, ['selected_target', 'next_step'])))

const safeTitle = (title: unknown) => withoutEndMarks(safeWorkPhrase(title, 160))
