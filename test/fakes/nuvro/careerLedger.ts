export const CAREER_LEDGER = '.nuvro/state/career_xp.projection.json'

/** What the command-line tool writes of a workspace's sound ledger. */
export const careerLedger = (total_xp: number, xpByDay: Record<string, number> = {}) => ({
  schema: 'nuvro.career_xp_projection.v1',
  integrity_status: 'verified',
  integrity: { status: 'verified' },
  total_xp,
  contribution_graph: { days: Object.entries(xpByDay).map(([date, xp]) => ({ date, xp })) },
})
