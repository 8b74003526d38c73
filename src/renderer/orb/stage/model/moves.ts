/** The moves that the stage creates itself, and how a move is run. */
import type { OrbContext, OrbSuggestion, ServerTurnOption } from '../../../../types'
import type { ParkedAnswer } from '../../parkedAnswers'
import { waitingLabel } from './labels'

export type Move = OrbSuggestion
export type MoveLane = 'foreground' | 'background'

export const READY = 'ready:'
export const DELEGATE = 'delegate:'
const MAX_MOVES = 5

const fixedOrbMoves: Move[] = [
  {
    id: 'plan-today',
    label: 'plan today',
    kind: 'plan',
    side: 'daily',
    prompt:
      "Look at this workspace and propose today's plan: the one move that matters most for the business, and two backups.",
  },
  {
    id: 'one-move',
    label: 'one move',
    kind: 'plan',
    side: 'focus',
    prompt: 'Name the single highest-leverage move I should make today and why.',
  },
  {
    id: 'catch-up',
    label: 'what moved',
    kind: 'digest',
    side: 'catch up',
    prompt: 'Summarize what changed in this workspace since yesterday and what needs my attention.',
  },
]

export const fallbackOrbContext: OrbContext = {
  schema: 'tarquen.orb_context.v1',
  greeting_facts: {},
  beats: ['Good to see you.', 'Pick a move or say it your way.'],
  suggestions: fixedOrbMoves,
}

export const goMove: Move = {
  id: 'continue:go',
  label: 'go',
  kind: 'continue',
  side: 'do it',
  reason: 'The orb offered to do this - this accepts.',
  prompt: 'go',
}

export const missionCardMoves: Move[] = [
  { id: 'mission-send', label: 'send it', side: 'go', prompt: '' },
  { id: 'mission-back', label: 'back', side: 'stay', prompt: '' },
]

export const modelSuggestedMoves = (labels: readonly string[]): Move[] =>
  labels.map((label, index) => ({
    id: `next:${index}:${label.slice(0, 24)}`,
    label,
    kind: 'model_suggested',
    side: 'next step',
    prompt: label,
    lane: 'batch',
  }))

/** An option that the engine sent itself during a turn. */
export const deckMove = ({ id, label, message, confirm, lane }: ServerTurnOption): Move =>
  confirm
    ? { id, label, prompt: message, kind: 'mission', side: 'mission', confirm, missionLane: lane }
    : { id, label, prompt: message, kind: 'model_suggested', side: 'next step' }

export interface MoveSources {
  parked: readonly ParkedAnswer[]
  nextSteps: readonly Move[]
  suggestions: readonly Move[]
  offersGo: boolean
}

/** First the waiting answers, then the last reply's proposals, then the project's suggestions. */
export function moveList({ parked, nextSteps, suggestions, offersGo }: MoveSources): Move[] {
  const ready = parked.map(({ id, label, parkedAt }) => ({
    id: READY + id,
    label,
    reason: 'The answer is ready.',
    side: waitingLabel(parkedAt),
    prompt: '',
  }))
  const others = suggestions.filter(
    move => !nextSteps.some(({ id, label }) => id === move.id || label === move.label),
  )
  const moves = [...ready, ...nextSteps, ...others.slice(0, Math.max(0, MAX_MOVES - nextSteps.length))]
  return offersGo ? withGoMove(moves) : moves
}

const withGoMove = (moves: Move[]) =>
  [goMove, ...moves.filter(({ id }) => id !== goMove.id)].slice(0, MAX_MOVES)

/** The dialogue waits for a quick answer. Longer work reports when it is done. */
export function moveLane(move: Move | undefined): MoveLane {
  if (!move) return 'foreground'
  const { id, kind = '', lane, confirm } = move
  const isWork =
    ['review', 'resume', 'continue', 'finish', 'unblock'].includes(kind) || /^start(?:$|[:-])/.test(id)
  if (isWork || confirm || id.startsWith(DELEGATE)) return 'background'
  return lane === 'instant' || ['plan', 'digest', 'log'].includes(kind) ? 'foreground' : 'background'
}
