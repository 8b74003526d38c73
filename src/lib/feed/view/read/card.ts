import { type Fields, listOf, numberOf, recordOf, trimmedTextOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { CARD_KINDS, CARD_STATES, type FeedCard, type FeedCardRun, type FeedCheck } from '../records'
import {
  normalizeFeedDiscussion,
  normalizeFeedOutcome,
  normalizeFeedReactions,
  normalizeFeedReply,
  normalizeFeedWork,
} from './comments'
import { author, count, cut, each, firstOf, oneOf, text, time } from './rules'
import { normalizeFeedVisual } from './visual'

export function normalizeFeedCard(value: unknown): FeedCard | null {
  const raw = recordOf(value)
  const id = text(raw.id)
  const title = trimmedTextOf(raw.title)
  const body = trimmedTextOf(raw.body)
  if (!id || !(title || body)) return null
  const kind = oneOf(CARD_KINDS, raw.kind) ?? 'update'
  const needsDecision = raw.needs_decision === true && kind !== 'update' && kind !== 'result'
  const source = recordOf(raw.source)
  const run = runOf(recordOf(raw.run))
  const replies = each(raw.replies, normalizeFeedReply)
  const backers = each(raw.backers, author).filter(backer => backer.id)
  return {
    id,
    kind,
    source: { type: trimmedTextOf(source.type), id: trimmedTextOf(source.id) },
    author: author(raw.author),
    title,
    body,
    createdAt: trimmedTextOf(raw.created_at),
    state: oneOf(CARD_STATES, raw.state) ?? (needsDecision ? 'pending' : 'done'),
    needsDecision,
    decision: decisionOf(recordOf(raw.decision)),
    proof: proofOf(recordOf(raw.proof)),
    attempt: Math.max(1, count(raw.attempt)),
    trail: each(recordOf(raw.trail).steps ?? raw.trail, step => firstOf(step, recordOf(step).text)),
    resultOf: text(raw.result_of),
    guardedLane: text(raw.guarded_lane),
    why: text(raw.why),
    story: each(raw.story, text).slice(0, 3),
    detail: text(raw.detail),
    visual: normalizeFeedVisual(raw.visual),
    backers: backers.map(({ id, name }) => ({ id, name })),
    backerCount: Math.max(count(raw.backer_count), backers.length),
    messageCount: count(raw.message_count),
    lastMessageAt: text(raw.last_message_at),
    revisedAt: text(raw.revised_at),
    canDecide: raw.can_decide !== false,
    cannotDecideReason: text(raw.cannot_decide_reason),
    waiting: raw.waiting === true || run?.status === 'queued',
    run,
    passCount: count(raw.pass_count),
    seen: raw.seen === true,
    dismissed: raw.dismissed === true,
    replyPending: raw.reply_pending === true,
    progress: firstOf(
      raw.progress,
      recordOf(raw.progress).text,
      recordOf(raw.run).progress,
      recordOf(raw.latest_progress).text,
    ),
    lastFailure: firstOf(recordOf(raw.last_failure).reason, raw.last_failure),
    sparkedBy: cut(raw.sparked_by, 120),
    poweredBy: cut(raw.powered_by, 60),
    social: Array.isArray(raw.reactions),
    reactions: normalizeFeedReactions(raw.reactions),
    replies,
    replyCount: Math.max(
      count(raw.reply_count) - (listOf(raw.replies).length - replies.length),
      replies.length,
    ),
    discussion: normalizeFeedDiscussion(raw.discussion),
    outcome: normalizeFeedOutcome(raw.outcome),
    work: each(raw.work, normalizeFeedWork),
  }
}

function runOf(raw: Fields): FeedCardRun | null {
  const status = oneOf(['running', 'queued'], raw.status)
  return (
    status && {
      status,
      position: Math.floor(positive(raw.position) ?? 0) || null,
      queuedAt: time(raw.queued_at),
      startedAt: time(raw.started_at),
      limitMinutes: positive(raw.limit_minutes),
    }
  )
}

const positive = (value: unknown) => Math.max(0, numberOf(value) ?? 0) || null

function decisionOf(raw: Fields): FeedCard['decision'] {
  const choice = oneOf(['approve', 'dismiss'], raw.choice)
  return choice && { choice, at: trimmedTextOf(raw.at) }
}

function proofOf(raw: Fields): FeedCard['proof'] {
  const summary = text(raw.summary)
  const checks = each(raw.checks, checkOf)
  return summary || checks.length > 0 ? { summary, checks } : null
}

function checkOf(raw: unknown): FeedCheck | null {
  if (!isRecord(raw)) return null
  return {
    name: firstOf(raw.name, raw.command) ?? '',
    passed: raw.passed === true,
    passedCase: text(raw.passed_case),
    passedTests: numberOf(raw.passed_tests),
  }
}
