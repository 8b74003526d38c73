/** What the results of a batch come to, for readers that don't go through them. */

import { groupBy } from '../../base/lists'
import type { MemberResult } from './memberResult'

export function summarizeBatchResults(results: MemberResult[]) {
  const waiting = results
    .filter(({ wake_decision }) => wake_decision === 'wait')
    .map(({ member, wake_reason, next_step }) => ({
      member,
      wake_reason: wake_reason ?? 'wait',
      next_step: next_step || null,
    }))
  const inReview = results
    .filter(({ wake_reason }) => wake_reason === 'open_experiment_proposed')
    .map(({ member, active_goal, next_step }) => ({
      member,
      active_goal: active_goal?.title || null,
      next_step: next_step || null,
    }))
  const asking = results
    .filter(({ needs_user }) => needs_user)
    .map(({ member, ask, wake_reason }) => ({ member, ask: ask || null, wake_reason }))
  return {
    status_counts: tally(results.map(({ status }) => status)),
    wake_decision_counts: tally(results.map(({ wake_decision }) => wake_decision)),
    wake_reason_counts: tally(results.map(({ wake_reason }) => wake_reason)),
    wake_wait_count: waiting.length,
    wake_wait_members: waiting,
    experiment_review_wait_count: inReview.length,
    experiment_review_wait_members: inReview,
    needs_user_count: asking.length,
    needs_user_members: asking,
    ...summarizeLiveProofs(results.filter(({ live_proof }) => live_proof)),
  }
}

function summarizeLiveProofs(proofs: MemberResult[]) {
  const saying = (verdict: boolean | null) =>
    proofs.filter(row => row.live_proof_safe_for_write_tick === verdict)
  const proofOf = ({ live_proof_summary }: MemberResult) => live_proof_summary?.proof || null
  const safe = saying(true).map(row => ({ member: row.member, proof: proofOf(row) }))
  const blocked = saying(false).map(row => ({
    member: row.member,
    blocker: row.live_proof_blocker ?? row.error ?? 'safe_for_write_tick=false',
    proof: proofOf(row),
  }))
  const unknown = saying(null).map(({ member, error, reason }) => ({
    member,
    reason: error ?? reason ?? 'missing live-proof JSON',
  }))
  return {
    live_proof_count: proofs.length,
    live_proof_safe_count: safe.length,
    live_proof_safe_members: safe,
    live_proof_blocked_count: blocked.length,
    live_proof_blocked_members: blocked,
    live_proof_unknown_count: unknown.length,
    live_proof_unknown_members: unknown,
  }
}

/** Such as "3 of 4 member operates failed: failed/codex (ada, bob); timed_out (cy)". */
export function batchFailureReason(results: MemberResult[]): string {
  const failed = results.filter(({ ok }) => !ok)
  const groups = [...groupBy(failed, row => [row.status, row.agent_engine].filter(Boolean).join('/'))]
    .sort(([, one], [, other]) => other.length - one.length)
    .map(([signature, rows]) => `${signature} (${rows.map(({ member }) => member).join(', ')})`)
  return `${failed.length} of ${results.length} member operates failed: ${groups.join('; ')}`
}

function tally(words: (string | null)[]): Record<string, number> {
  const groups = groupBy(words.filter(Boolean), String)
  return Object.fromEntries([...groups].map(([word, same]) => [word, same.length]))
}
