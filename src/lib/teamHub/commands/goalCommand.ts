import type { TeamHubCommandIntent } from '../model/types'

export interface GoalCommand {
  source: NonNullable<TeamHubCommandIntent['commandSource']>
  goal: string
}

const FORMS = [
  ['/goal', /^\/goal:?(.*)$/is],
  ['goal_text', /^goal\s*:(.+)$/is],
  ['goal_text', /^(?:set|create|start|add|make)\s+(?:a\s+)?goal(?:\s+(?:to|for|about|as))?\s+(.+)$/is],
] as const

/** The goal of "/goal …", "goal: …" or "set a goal to …". */
export function parseTeamHubGoalCommand(text: string): GoalCommand | undefined {
  for (const [source, form] of FORMS) {
    const rest = form.exec(text.trim())?.[1]
    if (rest === undefined) continue
    const goal = rest.trim().replace(/^["']|["']$/g, '')
    return goal ? { source, goal } : undefined
  }
}
