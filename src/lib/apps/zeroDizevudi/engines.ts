/** The engines that can run a campaign, in the order of every picker. */
export const ENGINES = new Map([
  ['auto', 'Auto'],
  ['claude', 'Claude Code'],
  ['codex', 'Codex'],
  ['cursor', 'Cursor'],
  ['devin', 'Devin'],
  ['agy', 'agy'],
  ['grok', 'Grok'],
  ['fable', 'Fable'],
  ['opencode', 'opencode'],
])

/** Each teammate uses their own pick. */
export const DEFAULT_ENGINE = 'auto'

export const engineOf = (value: unknown): string | undefined =>
  typeof value === 'string' && ENGINES.has(value) ? value : undefined
