/** The hints in front of a message, on how to reach the product's tools. They are for a model: short and dense. */
import { DEFAULT_BACKEND_URL } from '../../../application/settings'
import { compactInlineText } from '../../../base/text/plainText'
import type { BriefEvent } from '../../../integrations/calendar/calendarAnswers'
import { hasCalendarSearchRequest } from '../intent/calendarSearch'
import { hasExactSkillInventoryRequest } from '../intent/skillQuestions'
import { hasCursorNuvroToolIntent, type ToolIntent } from '../intent/toolIntent'
import { CALENDAR_EVENTS_ROUTE, type CalendarSnapshot } from './connections'
import { inventoryFiles } from './skillInventory'
import type { ToolContext } from './toolContext'

const SKILLS_SHOWN = 3
const MOST_SKILLS_WITHOUT_INVENTORY = 6
const EVENTS_SHOWN = 3
const CONNECTIONS_SHOWN = 12

const SKILL_SEARCH = 'cursor-nuvro-skills --search "<query>" --limit 3 --json'

const TASKS_LINE = `- Tasks: ${[
  '`nuvro nuvro.md`',
  'current:`nuvro task current --goal-id <goal> --json`',
  'queue:`nuvro task queue --goal-id <goal> --json`',
  'page:`nuvro task page <id> --json`',
  'refine:`nuvro task chat <id> "<message>" --goal "<goal>"`',
  'advance:`nuvro task current-step --goal-id <goal> --as <owner> --proof "<proof>" --json`',
  'verify:`nuvro task review-chat <id> --json`',
].join('; ')}.`

const ISO_TIME = /^\d{4}-(\d{2}-\d{2})T(\d{2}:\d{2})/

export interface PreambleFacts {
  /** The person's own. What stands around them in the message would pass for a question too. */
  words: string
  intent: ToolIntent
  context: ToolContext
  displayHomePath: (path: string) => string
  /** The whole command: the script lies on nobody's PATH. */
  skillSearch?: string
}

/** What is empty or false is left out. */
type Lines = (string | false | undefined)[]

export function buildCursorNuvroPrompt(message: string, facts: PreambleFacts): string {
  const preamble = buildCursorNuvroToolPreamble(facts.words, facts)
  return preamble ? `${preamble}\n\n---\n\n${message}` : message
}

function buildCursorNuvroToolPreamble(message: string, facts: PreambleFacts): string {
  const { intent, context } = facts
  if (!hasCursorNuvroToolIntent(intent)) return ''
  const connected = summarizeList(context.connectedIntegrations, CONNECTIONS_SHOWN)
  const connections = [intent.integrations && '`nuvro integrations`', connected && `connected: ${connected}`]
  const lines: Lines = [
    '# Nuvro Tool Router',
    'CLI: prefix `NUVRO_SKIP_UPDATE_CHECK=1`.',
    intent.tasks && TASKS_LINE,
    ...(intent.skills ? skillLines(message, facts) : []),
    ...(intent.calendar ? calendarLines(message, context.calendar) : []),
    connections.some(Boolean) && `- Conn: ${connections.filter(Boolean).join('; ')}.`,
  ]
  return lines.filter(Boolean).join('\n')
}

function skillLines(
  message: string,
  { context: { skills }, displayHomePath: display, skillSearch }: PreambleFacts,
): Lines {
  const { names } = skills
  if (names.length === 0) return []
  const usual = inventoryFiles('~')
  const compact = display(skills.compactInventoryPath || usual.compactInventoryPath)
  const full = display(skills.inventoryPath || usual.inventoryPath)
  return [
    '- Skills: `nuvro skill list`; read SKILL.md.',
    // A few names would pass for the answer.
    !hasExactSkillInventoryRequest(message) && `- Skills now: ${summarizeList(names, SKILLS_SHOWN)}.`,
    names.length > MOST_SKILLS_WITHOUT_INVENTORY && `- Skill inv: \`${compact}\`; dupes: \`${full}\`.`,
    `- Skill search: \`${skillSearch || SKILL_SEARCH}\`; open best SKILL.md.`,
  ]
}

function calendarLines(message: string, { events, total, errors, loaded }: CalendarSnapshot): Lines {
  const failed = errors.map(({ account_id }) => account_id.replace(/[\r\n]/g, ' ').slice(0, 100)).join(', ')
  const address = `${DEFAULT_BACKEND_URL}${CALENDAR_EVENTS_ROUTE}`
  const range = '?time_min=<iso>&time_max=<iso>'
  const howTo = [
    `now ${new Date().toISOString()}`,
    `tz ${Intl.DateTimeFormat().resolvedOptions().timeZone || 'local'}`,
    'use API snap first',
    'today:`NUVRO_SKIP_UPDATE_CHECK=1 nuvro calendar today`',
    `search:\`${address}${range}\``,
    'skill:`calendar/SKILL.md`',
    `API:\`${address}?days=7\`/\`${range}\``,
    'auth: signed-in Desktop token',
    'write:ask',
  ]
  return [
    failed && `- Calendar is incomplete for ${failed}. Do not treat missing events as free time.`,
    events.length > 0
      ? `- Cal snap (7d, max 3): ${summarizeCalendarEvents(events, total)}.`
      : loaded && '- Cal snap (7d): none.',
    `- Cal: ${howTo.join(';')}.`,
    hasCalendarSearchRequest(message) &&
      '- Text search: bounded range; filter title/location/desc/attendees.',
  ]
}

const summarizeCalendarEvents = (events: BriefEvent[], total: number) =>
  withRest(events.slice(0, EVENTS_SHOWN).map(eventText), total).join('; ')

const summarizeList = (items: string[], most: number) =>
  withRest(items.slice(0, most), items.length).join(', ')

const withRest = (shown: string[], total: number) =>
  total > shown.length ? [...shown, `+${total - shown.length} more`] : shown

function eventText({ start, end, summary, location }: BriefEvent): string {
  const from = ISO_TIME.exec(start)?.slice(1).join(' ') ?? (compactInlineText(start, 24) || 'time unknown')
  const until = ISO_TIME.exec(end)?.[2] ?? compactInlineText(end, 12)
  const place = compactInlineText(location, 8)
  return `${from}${until && `-${until}`} ${compactInlineText(summary, 20) || '(untitled)'}${place && ` @ ${place}`}`
}
