/** What the answer to one tick means. */
import { firstText, listOf } from '../../../lib/base/json/fields'
import { memberRunFinalOutcome } from '../../../lib/members/runChat/outcome'
import {
  memberOperateWakeWaitReason,
  readableMemberOperateReason,
} from '../../../lib/members/workCard/decisions'
import type { MemberOperateResult } from '../../../types'
import { toolErrorText } from '../../ui/plainErrorText'

const endingOf = (answer: MemberOperateResult) => memberRunFinalOutcome({ receipt: answer, durationMs: 0 })

/** The same ticks as those whose card says "done". */
export const isFinishedJob = (answer: MemberOperateResult): boolean =>
  answer.ok && endingOf(answer).status === 'done'

/** Why it ended before an engine was started. */
export const whyNotStarted = (answer: MemberOperateResult): string | undefined => endingOf(answer).heldBecause

export function tickNotice(label: string, answer: MemberOperateResult): string {
  if (!answer.ok) {
    const { error, reason } = answer
    const fallback = `Could not run ${label}.`
    // The reason of a tick is a code.
    if (error && error !== reason) return toolErrorText(error, fallback)
    return reason ? endingOf(answer).text : fallback
  }
  if (answer.status === 'needs_user')
    return `${label} needs you: ${firstText(answer, ['ask', 'reason']) || 'human input required.'}`
  const receipt = answer.receiptPath || answer.receipt_path
  const review = listOf(answer.proof_warnings).length > 0 ? ' Needs proof review.' : ''
  if (isFinishedJob(answer))
    return `${label} finished one job.${receipt ? ` Receipt: ${receipt}` : ''}${review}`
  const waitReason = memberOperateWakeWaitReason(answer)
  if (waitReason) return `${label} is paused on ${readableMemberOperateReason(waitReason)}.`
  const { heldBecause, status } = endingOf(answer)
  if (heldBecause) return `${label} did not start, because ${heldBecause}.`
  if (status === 'stopped') return `${label} stopped before finishing.`
  return `${label} ran one tick.${receipt ? ' Receipt saved.' : ''}${review}`
}
