/** What a turn may do beyond the workspace, and how many steps it gets, judged by the person's own words. */
import { says } from './wordPatterns'

export const NUVRO2_MAX_TURNS = 25
const NUVRO2_LOCATOR_MAX_TURNS = 8
const NUVRO2_CHAT_NO_CONTEXT_MAX_TURNS = 3

const SERVICE = says('slack|gmail|email|calendar|notion|drive|docs?|sheets?|github|linear|jira|hubspot')
const ACTION = says(
  'send|post|dm|message|reply|draft|compose|schedule|book|create|update|delete|archive|move|share|comment',
)
const ABOUT_CONNECTIONS =
  /\b(?:connected|connection|connector|integration|gmail|email|calendar|slack|notion|drive|github|tools?|capabilities|can you access|can you use)\b/i
const CHANGE = says(
  'edit|write|change|modify|create|delete|fix|patch|update|add|replace|remove|rename|refactor|run|test|install|commit|push|send|post|schedule|draft',
)
const WHERE = says(
  'where is|where are|which files?|find where|locate|cite files?|routing defined|show me where',
)

export const nuvro2ExternalActionIntent = (text: string): boolean => SERVICE.test(text) && ACTION.test(text)

export const nuvro2ConnectionContextIntent = (text: string): boolean => ABOUT_CONNECTIONS.test(text)

export function nuvro2MaxTurnsForIntent(
  text: string,
  turn: { canSendLocalWorkspace: boolean; needsConnectionContext: boolean },
): number {
  if (turn.canSendLocalWorkspace && nuvro2WorkspaceLocatorIntent(text)) return NUVRO2_LOCATOR_MAX_TURNS
  return turn.needsConnectionContext ? NUVRO2_MAX_TURNS : NUVRO2_CHAT_NO_CONTEXT_MAX_TURNS
}

/** The person only asks where something is. */
const nuvro2WorkspaceLocatorIntent = (text: string) =>
  !CHANGE.test(text) && (WHERE.test(text) || /\bdefined\?/i.test(text))
