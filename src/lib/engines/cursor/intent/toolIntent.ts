/** Which of the product's tools the agent is to be told about, from the person's own words. Any of them, all or none. */
import { hasCalendarIntent } from './calendarIntent'
import { anyOf, holds } from './patterns'
import {
  hasExactSkillNameRequest,
  hasNamedSkillRequest,
  hasSkillSlugDocRequest,
  hasSkillSlugRequest,
  isSlashCommand,
  type RouterConfig,
} from './skillMentions'
import {
  hasBroadSkillRequest,
  hasExactSkillInventoryRequest,
  hasSkillSelectionRequest,
} from './skillQuestions'
import { hasTaskIntent } from './taskIntent'
import { hasCodeWord } from './wordClasses'

export interface ToolIntent {
  calendar?: boolean
  integrations?: boolean
  skills?: boolean
  tasks?: boolean
}

const hasIntegrationsIntent = holds('integrations?|connections?|connected')

/** Work that there are skills for. */
const hasDomainWord = holds(
  'browser|chrome|computer use|pull request|github|gmail|inbox|email|docs?|documents?|word|docx|pdfs?',
  'copy ?edit(?:or|ing)?|copy-editor|humanize|i ?messages?|text messages?|sms|spreadsheets?|sheets?|excel|csv',
  'slides?|presentations?|decks?|power ?point|pptx?|drive|slack|notion|ramp|youtube|twitter|tweets?|x-search',
  'research search|imagegen|generate (?:an? )?image',
)
const meansSomethingElse = anyOf(hasIntegrationsIntent, hasCodeWord, holds('on deck'))

const SKILL_RULES: ((message: string, config: RouterConfig) => boolean)[] = [
  hasBroadSkillRequest,
  hasExactSkillInventoryRequest,
  message => hasSkillSelectionRequest(message) && !hasCodeWord(message),
  message => hasDomainWord(message) && !meansSomethingElse(message),
  hasNamedSkillRequest,
  hasSkillSlugRequest,
  hasSkillSlugDocRequest,
  hasExactSkillNameRequest,
  isSlashCommand,
]

export const cursorNuvroToolIntent = (message = '', config: RouterConfig = {}): ToolIntent => ({
  calendar: hasCalendarIntent(message),
  integrations: hasIntegrationsIntent(message),
  skills: SKILL_RULES.some(rule => rule(message, config)),
  tasks: hasTaskIntent(message),
})

export const hasCursorNuvroToolIntent = (intent: ToolIntent): boolean => Object.values(intent).some(Boolean)
