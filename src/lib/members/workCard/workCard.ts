/** One run of a member at a glance, folded from its events. A card is never changed in place. */
import type { MemberOperateProgress, MemberWorkCard, Message } from '../../../types'
import { listOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { oneLine } from '../../base/text/plainText'
import { MAX_TOOL_ACTIONS, MEMBER_RUN_OUTCOME_LABELS } from './labels'

/** By the words with which a phase begins. The tool's loop and a tick each have their own. */
const PLAN_FIELDS = new Map([
  ['goal', 'goal'],
  ['working on', 'goal'],
  ['next', 'next'],
  ['proof', 'proof'],
  ['done when', 'proof'],
])

export interface MemberWorkCardEvent {
  type: 'started' | 'progress' | 'exit' | 'error' | (string & {})
  slug?: string
  ok?: boolean
  result?: string
  error?: string
  progress?: MemberOperateProgress
  /** How it really ended, where that is known. */
  outcome?: MemberWorkCard['outcome']
}

export const createMemberWorkCard = (slug = '', now = Date.now()): MemberWorkCard => ({
  slug,
  status: 'waking',
  goal: null,
  next: null,
  proof: null,
  tools: [],
  toolCount: 0,
  thinking: null,
  result: null,
  startedAt: now,
  updatedAt: now,
})

export function reduceMemberWorkCard(
  known: MemberWorkCard | null | undefined,
  event: MemberWorkCardEvent | null | undefined,
  now = Date.now(),
): MemberWorkCard {
  const card = { ...copyOf(isRecord(known) ? known : createMemberWorkCard(event?.slug, now)), updatedAt: now }
  switch (event?.type) {
    case 'started':
      return createMemberWorkCard(event.slug || card.slug, now)
    case 'exit':
    case 'error':
      return { ...ended(card, event), ...(event.outcome && { outcome: event.outcome }) }
    case 'progress':
      return progressed(card, event.progress)
    default:
      return card
  }
}

/** The card of a run that the main process tells, with its real ending: the four statuses show several as done. */
export function memberRunSideCard(message: Message | null | undefined): MemberWorkCard | null {
  const { memberRun: run, memberWorkCard, final } = message?.meta ?? {}
  if (!run?.runId || !memberWorkCard?.slug) return null
  const card = copyOf(memberWorkCard)
  if (final !== true && !run.finishedAt) return card
  const status = textOf(run.status)
  const label =
    oneLine(textOf(message?.statusLabel), 40) ||
    Object.entries(MEMBER_RUN_OUTCOME_LABELS).find(([known]) => known === status)?.[1]
  return label ? { ...card, outcome: { status, label } } : card
}

const copyOf = ({ outcome: _ending, ...card }: MemberWorkCard): MemberWorkCard => ({
  ...card,
  tools: [...listOf(card.tools)],
})

function ended(card: MemberWorkCard, { type, ok, result, error }: MemberWorkCardEvent): MemberWorkCard {
  const text = oneLine(textOf(result) || textOf(error), 200)
  if (type === 'error' || ok === false || error)
    return { ...card, status: 'failed', result: text || 'The run ended with an error.' }
  const hasNews = card.tools.length > 0 || card.goal
  return {
    ...card,
    status: 'done',
    result: text || (hasNews ? 'Finished.' : 'Finished. Nothing new to show.'),
  }
}

function progressed(known: MemberWorkCard, progress: MemberOperateProgress | undefined): MemberWorkCard {
  const text = trimmedTextOf(progress?.text)
  if (!text) return known
  const card: MemberWorkCard = known.status === 'waking' ? { ...known, status: 'working' } : known
  switch (progress?.kind) {
    case 'thinking':
      return { ...card, thinking: oneLine(text, 160) }
    case 'tool': {
      const tools = [toolActionLabel(text), ...card.tools].slice(0, MAX_TOOL_ACTIONS)
      return { ...card, tools, toolCount: (card.toolCount || 0) + 1 }
    }
    // A hold is live work, so it opens a card again that had ended.
    case 'waiting':
      return {
        ...card,
        status: 'working',
        thinking: oneLine(text, 160),
        next: oneLine(text, 180),
        result: null,
      }
    case 'phase': {
      const [, lead = '', plan] = /^([a-z ]+):\s*(.+)$/is.exec(text) ?? []
      const field = PLAN_FIELDS.get(lead.toLowerCase())
      return field && plan ? { ...card, [field]: oneLine(plan, 180) } : card
    }
    default:
      return card
  }
}

function toolActionLabel(text: string): string {
  const [, verb, rest] = /^(run|edit|search|tool|done):\s*(.+)$/i.exec(text) ?? []
  return oneLine(verb ? `${capitalizeLabel(verb.toLowerCase())} ${rest}` : text, 120)
}
