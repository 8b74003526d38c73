/** What the answer to one tick means. */
import { firstText, listOf } from '../../../lib/base/json/fields'
import { waitsOn } from '../../../lib/memberRuns/story/waitReason'
import { memberRunFinalOutcome } from '../../../lib/members/runChat/outcome'
import type { MemberOperateResult } from '../../../types'
import { toolErrorText } from '../../ui/plainErrorText'

const outcomeOf = (answer: MemberOperateResult) => memberRunFinalOutcome({ receipt: answer, durationMs: 0 })

/** Why it ended before an engine was started. */
export function whyNotStarted(answer: MemberOperateResult): string | undefined {
  const { status, heldBecause } = outcomeOf(answer)
  return status === 'waiting' ? 'it needs your answer' : heldBecause
}

export function tickNotice(label: string, answer: MemberOperateResult): string {
  const { status, heldBecause, text } = outcomeOf(answer)
  if (!answer.ok) {
    const { error, reason } = answer
    const fallback = `Could not run ${label}.`
    // The reason of a tick is a code.
    if (error && error !== reason) return toolErrorText(error, fallback)
    return reason ? text : fallback
  }
  if (status === 'waiting')
    return `${label} needs you: ${firstText(answer, ['ask', 'reason']) || 'human input required.'}`
  const receipt = answer.receiptPath || answer.receipt_path
  const review = listOf(answer.proof_warnings).length > 0 ? ' Needs proof review.' : ''
  if (status === 'done') return `${label} finished one job.${receipt ? ` Receipt: ${receipt}` : ''}${review}`
  const cause = waitsOn(answer)
  if (cause) return `${label} is paused on ${cause}.`
  if (heldBecause) return `${label} did not start, because ${heldBecause}.`
  if (status === 'stopped') return `${label} stopped before finishing.`
  return `${label} ran one tick.${receipt ? ' Receipt saved.' : ''}${review}`
}
