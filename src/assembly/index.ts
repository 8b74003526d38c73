/** Makes the areas of `areas.ts` and hands them to each other. */
import { app } from '../../shell'
import { madeInOrder } from '../lib/application/startup/madeInOrder'
import type { Launch } from '../main'
import { earlyAreas, lateAreas } from './areas'

type EarlyName = keyof typeof earlyAreas
type LateName = keyof typeof lateAreas
type Early = { readonly [Name in EarlyName]: ReturnType<(typeof earlyAreas)[Name]> }
type Late = { readonly [Name in LateName]: ReturnType<Awaited<ReturnType<(typeof lateAreas)[Name]>>> }

/** What an early area gets. It can't name a late one without waiting for it. */
export interface EarlyAreas extends Early {
  readonly launch: Launch
  /** All areas, once the late ones are loaded. Begins to load them. */
  all(): Promise<Areas>
  /** For answers that can't wait: as long as an area isn't loaded, it has no pages and nothing of it runs. */
  ifLoaded(): Areas | undefined
}

/** What a late area gets. */
export interface Areas extends EarlyAreas, Late {}

export function assembleAreas(launch: Launch): EarlyAreas {
  const earlyNames = Object.keys(earlyAreas) as EarlyName[]
  const lateNames = Object.keys(lateAreas) as LateName[]
  const { entries, make } = madeInOrder<Early & Late>([...earlyNames, ...lateNames])
  let loading: Promise<Areas> | undefined
  let isLoaded = false

  const areas: Areas = Object.assign(entries, {
    launch,
    all: () => (loading ??= loadLateAreas()),
    ifLoaded: () => (isLoaded ? areas : undefined),
  })
  for (const name of earlyNames) make(name, () => earlyAreas[name](areas))
  return areas

  /** Their code is read piece by piece, so that windows are answered in between; then all are made in one pass. */
  async function loadLateAreas(): Promise<Areas> {
    await app.whenReady()
    const makers = new Map<LateName, (areas: Areas) => unknown>()
    for (const name of lateNames) makers.set(name, await lateAreas[name]().catch(failing))
    for (const [name, assemble] of makers) {
      try {
        make(name, () => assemble(areas))
      } catch (error) {
        // The others still serve. Its members answer that it did not start.
        console.error(error)
        launch.telemetry.logTelemetry('area_failed', { area: name })
      }
    }
    isLoaded = true
    return areas
  }
}

const failing = (error: unknown) => () => {
  throw error
}
