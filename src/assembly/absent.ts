/**
 * The honest answers of areas that don't exist yet: nothing is known, nothing is done. An area that lands deletes its
 * entry, and the compiler shows every slot that it has to fill. Tests that do without the area keep what they need of
 * the entry in `test/support/neighbours.ts`.
 */
import type { MembersNeighbours as Members } from '../lib/members/neighbours'
import type { ProjectsNeighbours as Projects } from '../lib/projects/neighbours'

/** Read by `scripts/team-hub-loop-cadence.ts`. */
export const companyShape = { hasStatusScript: false }

export const homePlayer: Projects['homePlayer'] & Members['homePlayer'] = {
  stopWarmProcess: async () => {},
  localHomeFit: async () => ({
    compatible: false,
    reasons: [{ code: 'unavailable', message: 'The on-device teammate is not available yet.' }],
  }),
  status: async () => ({ state: 'unsupported' }),
  sign: async () => ({ state: 'unsupported' }),
  homeStatusWithJobs: async status => status,
}
