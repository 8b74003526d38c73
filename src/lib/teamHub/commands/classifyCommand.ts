/** What the person means by a line typed into the hub: a goal, a correction, an errand, a yes or no. */
import { lineStart } from '../../base/text/plainText'
import type { TeamHubCommandContext, TeamHubCommandIntent } from '../model/types'
import * as words from './commandWords'
import { parseTeamHubGoalCommand } from './goalCommand'

const LONGEST_SUMMARY = 140

type Verdict = Omit<TeamHubCommandIntent, 'summary'>

export function classifyTeamHubCommand(
  command: string,
  context: TeamHubCommandContext = {},
): TeamHubCommandIntent {
  const text = command.trim()
  const summary = lineStart(text, LONGEST_SUMMARY)
  if (!summary)
    return {
      ...verdict('steering_note', 'Empty note', context.activeMember ? 'member_room' : 'goal', 0.2),
      summary,
    }
  const stated = parseTeamHubGoalCommand(text)
  if (!stated) return { ...verdictOnWords(text, context), summary }
  const { source, goal } = stated
  return { ...goalVerdict(context, source === '/goal' ? 0.92 : 0.86), summary: goal, commandSource: source }
}

function verdictOnWords(text: string, context: TeamHubCommandContext): Verdict {
  const isInRoom = Boolean(context.activeMember || context.activeFeature)
  const has = (...patterns: RegExp[]) => patterns.every(pattern => pattern.test(text))
  const task = (label: string, confidence: number) =>
    verdict('task', label, isInRoom ? 'member_room' : 'goal', confidence)
  const note = (label: string, confidence: number) =>
    verdict('steering_note', label, 'member_room', confidence)

  // The first match wins: "this is not working" is a correction and no bug report.
  const rules: [applies: boolean, Verdict][] = [
    [has(words.TASTE), verdict('taste_correction', 'Taste correction', 'proof', 0.82)],
    [has(words.PROOF, words.PROOF_ACTION), task('Task', 0.84)],
    [has(words.INSPIRATION), verdict('inspiration', 'Inspiration capture', 'goal', 0.76)],
    [has(words.BUG), task('Bug report', 0.78)],
    [has(words.MESSAGE), task('External action', 0.76)],
    [
      has(words.BUSINESS, words.BUSINESS_ACTION) || has(words.LOCAL_ACTION),
      task('Voice desktop action', 0.82),
    ],
    [has(words.IMAGE_REQUEST), task('Image generation', 0.8)],
    [has(words.TASK_ORDER), task('Task', 0.82)],
    [has(words.DECISION), verdict('decision', 'Human decision', 'human_call', 0.78)],
    [has(words.GOAL), { ...goalVerdict(context, 0.74), commandSource: 'goal_text' }],
    [Boolean(context.activeMember) && has(words.MEMBER_QUESTION), note('Member chat', 0.72)],
    [isInRoom, note('Steering note', 0.55)],
  ]
  return rules.find(([applies]) => applies)?.[1] ?? verdict('new_goal', 'Idea', 'goal', 0.55)
}

const goalVerdict = ({ activeGoal }: TeamHubCommandContext, confidence: number): Verdict =>
  activeGoal
    ? verdict('goal_update', 'Goal update', 'goal', confidence)
    : verdict('new_goal', 'New goal', 'goal', confidence)

const verdict = (
  kind: Verdict['kind'],
  label: string,
  route: Verdict['route'],
  confidence: number,
): Verdict => ({
  kind,
  label,
  route,
  confidence,
})
