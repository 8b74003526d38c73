/** One member's row in the batch's receipt, read from what its tick printed. */
import { type Fields, listOf, recordOf, textOf, textOrNull } from '../../base/json/fields'
import { isRecord, parseJsonMaybe } from '../../base/json/json'
import { truncate } from '../../base/text/plainText'
import { compactString } from './compactString'
import { normalizeLiveProofPayload } from './liveProof'
import type { BatchOptions } from './options'

export interface TickEnd {
  code: number | null
  signal: NodeJS.Signals | null
  stdout: string
  stderr: string
  payload: Fields
  durationMs: number
}

export type MemberResult = ReturnType<typeof memberResult>

export function memberResult(member: string, end: TickEnd, { execute, liveProof }: BatchOptions) {
  const { code, signal, stdout, stderr, payload } = end
  // A tick that was to work and ends without a word has done nothing, whatever its exit code.
  const ok = code === 0 && payload.ok !== false && (!execute || Boolean(payload.status))
  const agent = recordOf(payload.agent)
  const wake = isRecord(payload.wake) ? wakeOf(payload.wake) : null
  const proof = liveProof ? normalizeLiveProofPayload(parseJsonMaybe(textOf(agent.output))) : null
  const failure =
    textOf(payload.error) ||
    textOf(payload.reason) ||
    truncate(stderr || stdout, 1000) ||
    `member operate exited ${code}`
  const silentStatus = ok ? 'completed' : 'failed'
  return {
    member,
    ok,
    agent_started: Boolean(agent.engine || agent.command),
    useful_change: typeof payload.useful_change === 'boolean' ? payload.useful_change : null,
    input_fingerprint: textOrNull(payload.input_fingerprint),
    agent_engine: textOrNull(agent.engine),
    agent_error: textOrNull(agent.error),
    status: textOf(payload.status) || (signal ? 'timed_out' : silentStatus),
    reason: textOrNull(payload.reason),
    exit_code: code,
    signal,
    receipt_path: textOrNull(payload.receipt_path ?? payload.receiptPath),
    wake,
    wake_decision: wake?.decision ?? null,
    wake_reason: wake?.reason ?? null,
    experiment_review_pending: wake?.decision === 'wait' && wake.reason === 'open_experiment_proposed',
    needs_user: payload.needs_user === true,
    ask: compactString(payload.ask),
    active_goal: isRecord(payload.active_goal) ? goalOf(payload.active_goal) : null,
    next_step: compactString(payload.next_step),
    live_proof: liveProof || payload.live_proof === true,
    live_proof_summary: proof,
    live_proof_safe_for_write_tick: proof?.safe_for_write_tick ?? null,
    live_proof_blocker: proof?.blocker || null,
    proof_warning_count: listOf(payload.proof_warnings).length,
    error: ok ? null : failure,
    duration_ms: end.durationMs,
    stdout: truncate(stdout, 4000),
    stderr: truncate(stderr, 2000),
  }
}

const wakeOf = (wake: Fields) => ({
  ok: wake.ok !== false,
  decision: textOrNull(wake.decision),
  reason: textOrNull(wake.reason),
  receipt_path: textOrNull(wake.receipt_path ?? wake.receipt),
})

const goalOf = ({ id = null, title, source = null }: Fields) => ({ id, title: compactString(title), source })
