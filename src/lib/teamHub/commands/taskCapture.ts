/** Turns a command into a task that lasts: its title and tag, a note on where it came from, and the prompt for its run. */
import { hasText } from '../../base/json/fields'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { joinParts } from '../model/shared/text'
import type { TeamHubCommandIntent, TeamHubCommandIntentKind, TeamHubTaskCapture } from '../model/types'
import { TASK_LEAD_IN, TASK_ORDER } from './commandWords'
import { parseTeamHubGoalCommand } from './goalCommand'

export interface TeamHubChatTurn {
  role?: string
  text?: string | null
}

const FILING: Record<TeamHubCommandIntentKind, { prefix?: string; tag: string }> = {
  decision: { prefix: 'Decision', tag: 'decision' },
  goal_update: { prefix: 'Goal update', tag: 'goal' },
  inspiration: { prefix: 'Inspiration', tag: 'goal' },
  new_goal: { prefix: 'Goal', tag: 'goal' },
  steering_note: { prefix: 'Steering', tag: 'note' },
  taste_correction: { prefix: 'Taste correction', tag: 'review' },
  task: { tag: 'agent' },
}

export function buildTeamHubTaskCapture(
  text: string,
  intent: TeamHubCommandIntent,
  turns: readonly TeamHubChatTurn[] = [],
): TeamHubTaskCapture {
  const rawInput = folded(text)
  const stated = parseTeamHubGoalCommand(rawInput)
  const command = stated?.goal ?? rawInput
  // Code and lists need their lines.
  const typed = text.trim().includes('\n') ? text.trim() : command
  const label = intent.label || 'Command'
  const isInspiration = intent.kind === 'inspiration'
  const conversation = buildTeamHubChatContext(turns)
  const { prefix, tag } = FILING[intent.kind]

  const note = [
    `Team command inbox captured this as ${label}.`,
    `Route: ${intent.route}.`,
    stated && `Source: ${stated.source}.\nRaw input: ${rawInput}`,
    `Input: ${typed}`,
    isInspiration &&
      'Constraint: turn the raw inspiration into owned Nuvro work without making the human project-manage it.',
    conversation,
  ]
  const prompt = [
    'Team created a durable task for this command.',
    `Intent: ${label}.`,
    ...(conversation
      ? [
          '',
          conversation,
          'Read the request in light of this conversation. Ask only if it still leaves the work unclear.',
        ]
      : []),
    '',
    'Work it through plan -> do -> review.',
    'Do only what the request needs. Do not open task lists, TODO files, or other project files unless the request is about them.',
    isInspiration
      ? 'Convert the inspiration into a concrete product/operating-system packet with owner, next proof, and one elegant human ask only if needed.'
      : 'Keep the work tied to the active goal or bug and show exactly what changed.',
    'Do not overload the human; ask only for one high-level decision if judgment is actually required.',
    'Reply to the person in plain words: lead with the result, then one line on what they can do next.',
    'Mention a risk only if there is a real one. Do not use Plan, Do, Review, Proof, or Risk headings in the reply.',
    '',
    `User input: ${typed}`,
  ]
  const title = prefix ? `${prefix}: ${command}` : normalizeTaskCaptureTitle(command)
  return { title: title.slice(0, 120), tag, note: joinParts(note, '\n'), prompt: prompt.join('\n') }
}

/** The last few turns, without the beginning if too long. */
export function buildTeamHubChatContext(
  turns: readonly TeamHubChatTurn[] = [],
  maxTurns = 4,
  maxCharacters = 1400,
): string {
  const lines = turns
    .filter(({ role, text }) => (role === 'user' || role === 'assistant') && hasText(text))
    .slice(-maxTurns)
    .map(
      ({ role, text }) => `${role === 'user' ? 'Person' : 'Teammate'}: ${folded(text ?? '').slice(0, 420)}`,
    )
  return lines.length > 0 ? `Conversation so far:\n${lines.join('\n').slice(-maxCharacters)}` : ''
}

function normalizeTaskCaptureTitle(command: string): string {
  const title = command.replace(TASK_ORDER, '').replace(new RegExp(TASK_LEAD_IN, 'i'), '').trim()
  return capitalizeLabel(title || command)
}

const folded = (text: string) => text.trim().replace(/\s+/g, ' ')
