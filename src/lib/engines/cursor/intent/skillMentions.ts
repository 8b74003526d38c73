/** Whether a message names one skill: by a known alias, by what looks like a skill's slug, or behind a slash. */
import { hasCalendarSearchRequest } from './calendarSearch'
import { holds, isWholly, maybe, near, phrase } from './patterns'
import {
  ACTIONABLE_NUVRO_SKILL_ALIASES,
  EXACT_NUVRO_SKILL_ALIASES,
  GENERIC_NUVRO_SKILL_ALIASES,
  INTERNAL_ONLY_SKILL_ALIAS,
} from './skillAliases'
import { hasSkillCatalogCalendarLookup } from './skillQuestions'
import { EVENT, OWN_FILES, SEARCH_VERB } from './wordClasses'

export interface RouterConfig {
  internalBuild?: boolean
}

const ACTION =
  'use|run|start|launch|invoke|activate|load|trigger|apply|open|call|ask|wake|install|audit|improve|search|find|list|show'
const SUFFIX = 'skill|agent|tool|workflow|command'
const DESCRIBE = 'what does|what can|describe|explain'
const HOW_TO_USE = phrase('how do i|how to', 'use')
const THE = maybe('the')

const SCOPED_SLUG = '[a-z][a-z\\d-]+[:/][a-z][a-z\\d-]+'
const hyphenatedSlug = (groups: number) => `[a-z][a-z\\d]+(?:-[a-z\\d]+){1,${groups}}`

const SLUG_REQUEST = new RegExp(phrase(ACTION, THE, `(${SCOPED_SLUG}|${hyphenatedSlug(4)})`))
const SLUG_QUESTION = new RegExp(
  `^${phrase(`${DESCRIBE}|${HOW_TO_USE}`, THE, `(${SCOPED_SLUG}|${hyphenatedSlug(5)})`, maybe(`do|${SUFFIX}`))}\\s*\\??$`,
)
const BUILD_SCRIPT =
  /^(?:npm|pnpm|yarn|bun|node|vite|tsc|eslint|vitest|jest|playwright|package|backend|frontend|unit|e2e|integration|smoke|typecheck|lint|build|dev|start)-(?:build|tests?|suite|check|lint|dev|start|json)$/
const SKILL_SLUG =
  /[:/]|^artifact-template-|-(?:agent|build|building|ci|cleaner|comments|context|creator|docs|drive|feedback|fleet|gate|guardian|hosting|improver|inbox|installer|models|preflight|release|research|runtime|search|skill|speed|task|taste|template|validator|work|worker)$/
const INTERNAL_COMMAND = new RegExp(`^/${INTERNAL_ONLY_SKILL_ALIAS.replace(' ', '[-_:/]')}\\b`, 'i')

const namesSourceFiles = holds('src/\\w+|package\\.json|node_modules|tsconfig|vite\\.config', OWN_FILES)

const opensTheCalendar = isWholly(
  `${phrase(`${SEARCH_VERB}|show|list|open`, maybe('my|the|all|upcoming|todays|this weeks'), `calendar|${EVENT}`)}.*`,
)

export function hasNamedSkillRequest(message: string, config: RouterConfig = {}): boolean {
  const text = normalizeSkillMentionText(message)
  const actionable = choicesOf(ACTIONABLE_NUVRO_SKILL_ALIASES, config)
  const meansTheCalendar = hasCalendarSearchRequest(message) && !hasSkillCatalogCalendarLookup(message)
  const generic = GENERIC_NUVRO_SKILL_ALIASES.filter(alias => alias !== 'calendar' || !meansTheCalendar)
  const asksAboutIt = isWholly(
    phrase(DESCRIBE, THE, actionable, maybe(`do|${SUFFIX}`)),
    phrase(HOW_TO_USE, THE, actionable, maybe(SUFFIX)),
  )
  const callsOnIt = holds(
    near(`${ACTION}|create|be my|as my`, 36, actionable),
    near([actionable, ...generic].join('|'), 36, `${SUFFIX}|member`),
  )
  return asksAboutIt(text) || callsOnIt(text)
}

export function hasExactSkillNameRequest(message: string, config: RouterConfig = {}): boolean {
  const text = normalizeSkillMentionText(message)
  const request = phrase(
    `${ACTION}|be my|as my`,
    THE,
    choicesOf(EXACT_NUVRO_SKILL_ALIASES, config),
    maybe(SUFFIX),
    maybe(phrase('on|for|with', 'this|that|it')),
    maybe('please'),
  )
  return !opensTheCalendar(text) && isWholly(request)(text)
}

export const hasSkillSlugRequest = (message: string, config: RouterConfig = {}): boolean =>
  isLikelyNuvroSkillSlug(SLUG_REQUEST.exec(message.toLowerCase())?.[1], message, config)

export const hasSkillSlugDocRequest = (message: string, config: RouterConfig = {}): boolean =>
  isLikelyNuvroSkillSlug(SLUG_QUESTION.exec(message.toLowerCase())?.[1], message, config)

export function isSlashCommand(message: string, { internalBuild }: RouterConfig = {}): boolean {
  const text = message.trim()
  return /^\/[\w:/-]/.test(text) && (internalBuild || !INTERNAL_COMMAND.test(text))
}

function isLikelyNuvroSkillSlug(slug: string | undefined, message: string, config: RouterConfig): boolean {
  if (!slug || !isKnownHere(normalizeSkillMentionText(slug), config)) return false
  return SKILL_SLUG.test(slug) && !BUILD_SCRIPT.test(slug) && !namesSourceFiles(message)
}

const isKnownHere = (alias: string, { internalBuild }: RouterConfig) =>
  internalBuild || alias !== INTERNAL_ONLY_SKILL_ALIAS

const choicesOf = (aliases: readonly string[], config: RouterConfig) =>
  aliases.filter(alias => isKnownHere(alias, config)).join('|')

/** "Use the copy-editor skill!" becomes "use the copy editor skill". */
const normalizeSkillMentionText = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z\d.]+/g, ' ')
    .trim()
