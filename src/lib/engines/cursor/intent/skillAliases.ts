/** The names by which people call known skills: lower-case words with one blank between them. */

/** Only the people who build the application have this skill. */
export const INTERNAL_ONLY_SKILL_ALIAS = 'desktop release'

/** Distinct enough to count after an action word, and in a question on how to use them. */
export const ACTIONABLE_NUVRO_SKILL_ALIASES = [
  INTERNAL_ONLY_SKILL_ALIAS,
  'autopilot',
  'code review',
  'computer use',
  'copy editor',
  'deep research',
  'email agent',
  'gh address comments',
  'gh fix ci',
  'humanizer',
  'imagegen',
  'launch gate',
  'meeting notes',
  'nuvro feedback',
  'nuvro task context',
  'plugin creator',
  'release notes',
  'research search',
  'review pr',
  'skill creator',
  'skill improver',
  'skill installer',
  'wiki',
  'x search',
]

/** Everyday words as well, which count only before a word like "skill". */
export const GENERIC_NUVRO_SKILL_ALIASES = [
  'backlog',
  'browser',
  'calendar',
  'design',
  'documents',
  'drive',
  'endgame',
  'improve',
  'memory',
  'presentations',
  'research',
  'review',
  'spreadsheets',
  'writing',
]

/** These count when the whole message is an action word and the alias. */
export const EXACT_NUVRO_SKILL_ALIASES = [
  ...ACTIONABLE_NUVRO_SKILL_ALIASES,
  ...GENERIC_NUVRO_SKILL_ALIASES,
  ...['figma', 'github', 'gmail', 'linear', 'notion', 'ramp', 'slack'],
]
