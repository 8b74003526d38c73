import { createDevinLane, type DevinLaneNeeds } from '../devin/devinLane'
import { createGrokLane, type GrokLaneNeeds } from '../grok/grokLane'
import { type AcpLaneNeeds, createAcpLane } from './acpLane'
import { type AdapterVersionsNeeds, createAdapterVersions } from './claude/adapterVersions'
import { createLatestVersionLookup } from './claude/packageRegistry'
import { createHelperPool, type HelperPoolNeeds } from './helpers/helperPool'
import { createRunnableEngines, type RunnableEnginesNeeds } from './registry/runnableEngines'

export type AcpEnginesNeeds = Omit<AcpLaneNeeds, 'pool' | 'runnable' | 'adapterVersions'> &
  Omit<DevinLaneNeeds, 'noteResumeLost'> &
  Omit<AdapterVersionsNeeds, 'fetchLatest'> &
  Parameters<typeof createLatestVersionLookup>[0] &
  GrokLaneNeeds &
  HelperPoolNeeds &
  RunnableEnginesNeeds

export type AcpEngines = ReturnType<typeof createAcpEngines>

/** The agents that speak the Agent Client Protocol, Devin among them, and Grok. */
export function createAcpEngines(needs: AcpEnginesNeeds) {
  const pool = createHelperPool(needs)
  const runnable = createRunnableEngines(needs)
  const adapterVersions = createAdapterVersions({ ...needs, fetchLatest: createLatestVersionLookup(needs) })
  const { lane, stopHelpersOf } = createAcpLane({ ...needs, pool, runnable, adapterVersions })
  return {
    lanes: [lane, createDevinLane({ ...needs, noteResumeLost: pool.noteResumeLost }), createGrokLane(needs)],
    runnable,
    stopHelpersOf,
    rearmThread: pool.rearmThread,
  }
}
