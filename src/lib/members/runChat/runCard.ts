/** A run as a message of its member's desk. */
import type { MemberWorkCard, Message, ToolCall } from '../../../types'
import { MAX_TOOL_ACTIONS, STATUS_CALL } from '../workCard/labels'
import { isMemberRunCard, memberRunCardId } from './messageIds'
import type { MemberRunState } from './runState'

export const LOST_WITH_THE_APP = 'Stopped when the app closed. What was done until then is kept.'

/** The card's own words tell endings apart that the work card shows alike. */
const WORK_CARD_STATUS: Record<MemberRunState['status'], MemberWorkCard['status']> = {
  starting: 'waking',
  working: 'working',
  done: 'done',
  nothing: 'done',
  waiting: 'done',
  stopped: 'failed',
  failed: 'failed',
}

export function memberRunCardMessage(state: MemberRunState): Message {
  const { runId, slug, seq, status, startedAt, updatedAt, finishedAt, receiptFinishedAt } = state
  const { narration, summary, waitKey, failureReason } = state
  const final = finishedAt !== null
  return {
    id: memberRunCardId(runId),
    role: 'assistant',
    origin: 'task',
    createdAt: startedAt,
    text: final ? summary : narration,
    statusLabel: state.statusLabel,
    pending: !final,
    toolCalls: stepCalls(state, final),
    meta: {
      kind: 'member_stream',
      final,
      memberWorkCard: {
        slug,
        status: WORK_CARD_STATUS[status],
        goal: state.goal || null,
        next: state.next || null,
        proof: state.proof || null,
        tools: state.steps.slice(0, MAX_TOOL_ACTIONS),
        toolCount: state.stepCount,
        thinking: final ? null : narration,
        result: final ? summary : null,
        startedAt,
        updatedAt,
      },
      ...(!final && { memberActivity: { engine: '', model: '', narration, droppedCount: 0 } }),
      memberRun: {
        owner: 'main',
        runId,
        slug,
        seq,
        status,
        startedAt,
        updatedAt,
        finishedAt,
        receiptFinishedAt,
        ...(waitKey && { waitKey }),
        ...(failureReason && { failureReason }),
      },
    },
  }
}

export interface OrphanSearch {
  /** Every member's when there is none. */
  slug?: string
  isActive: (runId: string) => boolean
  now: number
}

/** Ends the live cards of runs that a quit or a crash has taken away. */
export function settleOrphanMemberRunCards(
  stored: readonly Message[],
  { slug, isActive, now }: OrphanSearch,
) {
  const settled: Message[] = []
  const messages = stored.map(message => {
    const { memberActivity: _live, memberWorkCard, memberRun: run, ...meta } = message.meta ?? {}
    if (!run || !isMemberRunCard(message) || meta.final) return message
    if ((slug && run.slug !== slug) || isActive(run.runId ?? '')) return message
    const ending = { status: 'failed', thinking: null, result: LOST_WITH_THE_APP, updatedAt: now } as const
    const ended: Message = {
      ...message,
      text: LOST_WITH_THE_APP,
      statusLabel: 'Stopped',
      pending: false,
      toolCalls: (message.toolCalls ?? [])
        .filter(({ id }) => id !== STATUS_CALL)
        .map(call => ({ ...call, done: true })),
      meta: {
        ...meta,
        final: true,
        ...(memberWorkCard && { memberWorkCard: { ...memberWorkCard, ...ending } }),
        memberRun: { ...run, seq: (run.seq || 0) + 1, status: 'stopped', finishedAt: now, updatedAt: now },
      },
    }
    settled.push(ended)
    return ended
  })
  return { messages, settled }
}

function stepCalls({ steps, statusLabel }: MemberRunState, final: boolean): ToolCall[] {
  if (steps.length === 0 && !final) return [{ id: STATUS_CALL, label: statusLabel, done: false }]
  return steps.map((label, index) => ({ id: `member-run-step-${index}`, label, done: final || index > 0 }))
}
