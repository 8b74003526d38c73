/** Questions about skills at large: which there are, where they lie, and which one to take. */
import { allOf, anyOf, holds, maybe, near, nearEitherWay, phrase } from './patterns'
import { CALENDAR_WORD, SEARCH_VERB } from './wordClasses'

const LOOK_UP = `${SEARCH_VERB}|list|show`
const EVERY = 'all|every|exact|complete|full'
const NUVRO = maybe('nuvro')

const CATALOGUE_NOUN = 'skills?|tools?|plugins?|(?:slash )?commands?|capabilities'
const ONE_TOOL = 'skill|tool|plugin|command|workflow|capability'
const TOOL_NOUN = phrase(NUVRO, `${CATALOGUE_NOUN}|workflows?|capability`)
const CAPABILITY_VERB = `handles?|should (?:use|i use|handle)|for|${phrase(
  'can',
  'handle|manage|search|touch|use|open|read|write|create|edit|summarize|triage',
)}`

/** Asks for the skill that handles the calendar, not for what is in the calendar. */
export const hasSkillCatalogCalendarLookup = holds(
  phrase(
    LOOK_UP,
    maybe('my|the|all|available|nuvro'),
    CATALOGUE_NOUN,
    'for|about|matching|related to',
    CALENDAR_WORD,
  ),
  phrase(LOOK_UP, CALENDAR_WORD, CATALOGUE_NOUN),
  near(phrase('which|what', NUVRO, ONE_TOOL), 60, CALENDAR_WORD),
  phrase(CALENDAR_WORD, ONE_TOOL),
)

export const hasSkillSelectionRequest = holds(
  near(phrase('which|what', TOOL_NOUN), 56, CAPABILITY_VERB),
  phrase(TOOL_NOUN, 'for', '[a-z\\d]\\w*'),
  near('find|search|pick|select|choose|route', 40, near(TOOL_NOUN, 40, 'for|to|that|which')),
)

export const hasBroadSkillRequest = holds(
  'skills|slash commands?|capabilities|tools|plugins?|mcp tools?|what can you (?:use|do)|available commands?',
  phrase(`which|what|${LOOK_UP}`, NUVRO, 'skill'),
  phrase(
    'skill',
    'list|inventory|catalog|catalogue|search|manifests?|routes?|can|should|handles?|do|available',
  ),
)

const hasSkillInventoryPathRequest = allOf(
  holds('show|list|find|where|what|which|open|read|print|available', EVERY),
  holds(
    nearEitherWay(
      phrase(NUVRO, 'skills?|skill\\.md|skill mds?|(?:skill|plugin) manifests?'),
      48,
      'paths?|files?|locations?|roots?|manifests?|inventory',
    ),
  ),
)

export const hasExactSkillInventoryRequest = anyOf(
  holds(nearEitherWay(EVERY, 48, 'skills?|(?:slash )?commands?|capabilities|tools?')),
  hasSkillInventoryPathRequest,
)
