import { anyOf, GOAL, TASTE } from '../commands/commandWords'

/** What the team views have selected. */
export interface CommanderSelection {
  activeGoal?: string | null
  activeMember?: string | null
  activeFeature?: string | null
}

const DECISION = new RegExp(
  `^${anyOf('yes|approve|ship|send|go with|pick|choose|accept|reject').source}`,
  'i',
)

/** Tells a person who is typing where their line is headed. */
export function teamInputRouteLabel(typed: string, selection: CommanderSelection = {}): string {
  const text = typed.trim()
  const goal = selection.activeGoal ? 'Goal update -> goal' : 'New goal -> goal'
  if (!text) return ''
  if (DECISION.test(text)) return 'Human decision -> your call'
  if (/^(?:\/goal\b|goal\s*:)/i.test(text)) return goal
  if (TASTE.test(text)) return 'Taste correction -> proof review'
  if (selection.activeMember || selection.activeFeature) return 'Team command -> member'
  return GOAL.test(text) ? goal : 'Task -> goal'
}
