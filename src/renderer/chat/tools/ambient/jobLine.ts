/** A job that was asked for aloud, in one line. */
import type { AmbientJob } from '../../../../types'

export function jobLine(job: AmbientJob): string {
  const { title, owner, engine, model, estimateCredits, actualCredits } = job
  return [
    `${title} → ${owner || 'team'}`,
    engine ? ` (${[engine, model].filter(Boolean).join(' ')})` : '',
    ` · ${statusWords(job)}`,
    estimateCredits == null ? '' : ` · est. ${estimateCredits} credits`,
    actualCredits == null ? ' · spend unknown' : ` · ${actualCredits} credits used`,
  ].join('')
}

/** Work counts as done only with a proof. */
function statusWords({ status, taskStatus, approvalRequired, proof }: AmbientJob): string {
  const hasProof = Boolean(proof?.trim())
  if (status === 'needs_user') return approvalRequired ? 'needs your yes' : 'needs your input'
  if (['waiting', 'failed', 'blocked'].includes(status)) return status
  if (status === 'unverified' || taskStatus === 'unverified') return 'waiting for proof'
  if (status === 'review' || taskStatus === 'review')
    return hasProof ? 'ready for review' : 'waiting for proof'
  if (['done', 'completed'].includes(taskStatus || status) && !hasProof) return 'waiting for proof'
  return status === 'delegated' || status === 'claimed' ? 'running' : status
}
