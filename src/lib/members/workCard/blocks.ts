/** A work card as a screen of blocks, for the member's room. */
import type { AppBlock, AppBlockOf, MemberWorkCard } from '../../../types'
import { listOf } from '../../base/json/fields'
import { oneLine } from '../../base/text/plainText'
import { MAX_TOOL_ACTIONS, memberWorkCardStatusLabel } from './labels'

type Card = MemberWorkCard | null | undefined

export function memberWorkCardBlocks(card: Card, displayName = ''): AppBlock[] {
  if (!card) return []
  const { slug, status, outcome, goal, toolCount, thinking, result } = card
  const name = oneLine(displayName || slug || '', 60) || 'Member'
  const actions = listOf(card.tools).map((title, index) => ({ id: `tool-${index}`, title, accent: null }))

  const blocks: AppBlock[] = [
    { type: 'heading', level: 2, text: `${name}: ${outcome?.label || memberWorkCardStatusLabel(status)}` },
  ]
  if (goal) blocks.push({ type: 'text', text: goal })
  blocks.push({ type: 'progress', label: 'This tick', ...memberWorkCardPhase(card), accent: null })
  if (actions.length > 0) {
    const title = toolCount > MAX_TOOL_ACTIONS ? `Latest actions (${toolCount} total)` : 'Latest actions'
    blocks.push({ type: 'list', title, items: actions })
  }
  if (result) blocks.push({ type: 'note', text: result, tone: endingTone(card) })
  else if (thinking && actions.length === 0) blocks.push({ type: 'note', text: thinking, tone: 'default' })
  return blocks
}

/** How many of a run's milestones are met: it started, has a goal, has acted, has ended. */
export function memberWorkCardPhase(card: Card) {
  const hasEnded = card?.status === 'done' || card?.status === 'failed'
  const milestones = [true, card?.goal, card?.toolCount || hasEnded, hasEnded]
  return { value: milestones.filter(Boolean).length, max: milestones.length, caption: phaseCaption(card) }
}

function phaseCaption(card: Card): string {
  if (card?.outcome?.label) return card.outcome.status === 'done' ? 'Finished' : card.outcome.label
  if (card?.status === 'done') return 'Finished'
  if (card?.status === 'failed') return 'Ended with an error'
  if (card?.toolCount) return 'Doing the work'
  return card?.goal ? 'Goal locked' : 'Waking up'
}

function endingTone({ status, outcome }: MemberWorkCard): AppBlockOf<'note'>['tone'] {
  if (!outcome) return status === 'failed' ? 'warn' : 'success'
  if (outcome.status === 'done') return 'success'
  return outcome.status === 'failed' || outcome.status === 'waiting' ? 'warn' : 'default'
}
