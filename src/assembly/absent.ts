/**
 * The honest answers of areas that don't exist yet: nothing is known, nothing is done. An area that lands deletes its
 * entry, and the compiler shows every slot that it has to fill. Tests that do without the area keep what they need of
 * the entry in `test/support/neighbours.ts`.
 */
import type { NightModeNeeds } from '../lib/ambient/service/contract'

export const mind: Pick<NightModeNeeds, 'createMind'> = {
  createMind: () => Promise.reject(new Error('Mind is not available yet.')),
}
