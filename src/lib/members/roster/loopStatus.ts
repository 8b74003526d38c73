/** A member's loop status and feed event with every field in place, whoever made them. */
import type { ProjectMemberLoopStatus, ProjectMemberTuskelEvent } from '../../../types'
import type { Fields } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { MEMBER_FEED_EVENT_SCHEMA } from '../../teamHub/memberFeed'
import { cleanFieldOrNull, cleanText, firstValue } from './cleanFields'

const STATES = ['working', 'waiting', 'blocked', 'needs_you', 'done', 'ready'] as const
const LEASE_STATES = ['running', 'idle', 'stale', 'stopped', 'skipped'] as const
const TELLING_KEYS = ['summary', 'learned', 'next_run_improvement', 'nextRunImprovement', 'proof']

export function normalizeMemberLoopStatus(status: unknown): ProjectMemberLoopStatus | null {
  if (!isRecord(status)) return null
  const text = (...names: string[]) => cleanFieldOrNull(status, ...names)
  const running = Boolean(status.running)
  const tuskelEvent = normalizeFeedEvent(firstValue(status, 'tuskelEvent', 'tuskel_event'))
  return {
    state: STATES.find(state => state === text('state', 'status')) ?? 'ready',
    now: text('now', 'current_action', 'action') ?? '',
    goal: text('goal'),
    proof: text('proof'),
    blocker: text('blocker'),
    ...whatWasLearned(status),
    lastWakeAt: text('lastWakeAt', 'last_wake_at'),
    nextWakeAt: text('nextWakeAt', 'next_wake_at'),
    leaseStatus:
      LEASE_STATES.find(state => state === text('leaseStatus', 'lease_status')) ??
      (running ? 'running' : 'idle'),
    running,
    receiptPath: text('receiptPath', 'receipt_path'),
    tuskelEvent,
    tuskelFeedPath: text('tuskelFeedPath', 'tuskel_feed_path') ?? tuskelEvent?.feed_path ?? null,
    wakeDecision: text('wakeDecision', 'wake_decision'),
    wakeReason: text('wakeReason', 'wake_reason'),
    wakeNextCommand: text('wakeNextCommand', 'wake_next_command'),
    wakeReceiptPath: text('wakeReceiptPath', 'wake_receipt_path'),
    merge: isRecord(status.merge) ? status.merge : null,
    lastWorkUpdate: isRecord(status.lastWorkUpdate)
      ? (status.lastWorkUpdate as ProjectMemberLoopStatus['lastWorkUpdate'])
      : null,
    safeStop: text('safeStop', 'safe_stop') ?? '',
    startCommand: text('startCommand', 'start_command') ?? '',
    statusCommand: text('statusCommand', 'status_command') ?? '',
  }
}

function whatWasLearned(status: Fields) {
  const nextRunKeys = ['nextRunImprovement', 'next_run_improvement']
  const reflection = structuredText(status.reflection, ['summary', 'learned'])
  const nextRunImprovement = structuredText(firstValue(status, ...nextRunKeys, 'reflection'), nextRunKeys)
  const proof = firstValue(status, 'selfImprovementProof', 'self_improvement_proof')
  const selfImprovementProof =
    structuredText(proof, ['proof', 'summary', 'learned']) ??
    (nextRunImprovement && `Next run improves: ${nextRunImprovement}`) ??
    (reflection && `Learned: ${reflection}`)
  return { reflection, nextRunImprovement, selfImprovementProof }
}

/** A text, or a record that holds one under one of several keys. */
function structuredText(value: unknown, preferredKeys: string[]): string | null {
  const candidates = isRecord(value) ? [...preferredKeys, ...TELLING_KEYS].map(key => value[key]) : [value]
  return candidates.map(cleanText).find(Boolean) ?? null
}

function normalizeFeedEvent(event: unknown): ProjectMemberTuskelEvent | null {
  if (!isRecord(event)) return null
  const text = (...names: string[]) => cleanFieldOrNull(event, ...names)
  const [id, content] = [text('id'), text('content')]
  if (!id || !content) return null
  return {
    schema: text('schema') ?? MEMBER_FEED_EVENT_SCHEMA,
    id,
    created_at: text('created_at', 'createdAt'),
    channel: text('channel') ?? 'team',
    source: text('source') ?? 'member-operate',
    actor: text('actor') ?? text('member') ?? '',
    member: text('member') ?? text('actor') ?? '',
    kind: text('kind') ?? 'status',
    status: text('status') ?? 'status',
    ok: Boolean(event.ok),
    live_proof: event.live_proof === true || event.liveProof === true,
    title: text('title'),
    content,
    receipt_path: text('receipt_path', 'receiptPath'),
    receipt_relpath: text('receipt_relpath', 'receiptRelpath'),
    latest_loop_path: text('latest_loop_path', 'latestLoopPath'),
    latest_loop_relpath: text('latest_loop_relpath', 'latestLoopRelpath'),
    feed_path: text('feed_path', 'feedPath'),
    feed_relpath: text('feed_relpath', 'feedRelpath'),
    proof: text('proof'),
    agent: isRecord(event.agent) ? agentOf(event.agent) : null,
    ...(isRecord(event.metadata) && { metadata: event.metadata }),
  }
}

function agentOf(agent: Fields): ProjectMemberTuskelEvent['agent'] {
  const flag = (value: unknown) => (typeof value === 'boolean' ? value : null)
  return {
    engine: cleanFieldOrNull(agent, 'engine'),
    model: cleanFieldOrNull(agent, 'model'),
    sandbox: cleanFieldOrNull(agent, 'sandbox'),
    ok: flag(agent.ok),
    status: (agent.status as number | string | undefined) ?? null,
    timed_out: flag(agent.timed_out),
    proof_only_env: flag(agent.proof_only_env),
  }
}
