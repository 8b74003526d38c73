/**
 * The engines of this computer, in the order of the model catalog. A new one begins as a row here: types and lists
 * follow from it, and the compiler asks for its lanes, models and readiness. Pages read this, too.
 *
 * `isAgent`: the runs of members start it by its id. `hasSubscription`: its work is no bill, so a member's general limit
 * doesn't count it.
 */
export const ENGINES = [
  { id: 'codex', name: 'Codex', isAgent: true, hasSubscription: true },
  { id: 'claude', name: 'Claude', isAgent: true, hasSubscription: true },
  { id: 'devin', name: 'Devin', isAgent: true, hasSubscription: true },
  // The runs of members call it `agy`.
  { id: 'antigravity', name: 'Antigravity', isAgent: false, hasSubscription: false },
  { id: 'cursor', name: 'Cursor', isAgent: true, hasSubscription: false },
  { id: 'grok', name: 'Grok', isAgent: true, hasSubscription: true },
  { id: 'muse', name: 'Muse', isAgent: false, hasSubscription: false },
] as const

export const AGENT_ENGINES = ENGINES.filter(engine => engine.isAgent).map(({ id }) => id)

/** Undefined for an id that isn't in `AGENT_ENGINES`. */
export const agentName = (agent: string): string | undefined =>
  ENGINES.find(({ id, isAgent }) => isAgent && id === agent)?.name
