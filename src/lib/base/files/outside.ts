/**
 * Whether links lead a path out of the folder in which it seems to lie. A folder that others have filled may hold a link
 * to anything; one on the way to the folder itself is the person's own, and never counts.
 */
import { realpath } from 'node:fs/promises'
import { relative } from 'node:path'
import { createSingleFlights } from '../async/singleFlight'
import { canonicalPath, canonicalPathSync } from './canonicalPath'
import { pathIsUnder } from './pathIsUnder'

/** A whole team's files are asked about at once, and all of them lie in one project. */
const shareHome = createSingleFlights<string>()

export const readsOutside = async (path: string, folder: string): Promise<boolean> =>
  (await placeToRead(path, folder)) === null

export const writesOutside = async (path: string, folder: string): Promise<boolean> =>
  (await placeToWrite(path, folder)) === null

/** Where below the folder a reader really ends up: null when that is elsewhere, empty when nothing is there. */
export async function placeToRead(path: string, folder: string): Promise<string | null> {
  const [place, home] = await Promise.all([realpath(path), shareHome(folder, () => realpath(folder))]).catch(
    () => [],
  )
  return place && home ? placeIn(home, place) : ''
}

/** Where a writer ends up: also for what is still to be made, and for a link to nothing. */
export async function placeToWrite(path: string, folder: string): Promise<string | null> {
  const [place, home] = await Promise.all([canonicalPath(path), canonicalPath(folder)])
  return placeIn(home, place)
}

export const placeToWriteSync = (path: string, folder: string): string | null =>
  placeIn(canonicalPathSync(folder), canonicalPathSync(path))

const placeIn = (folder: string, place: string) =>
  pathIsUnder(place, folder) ? relative(folder, place) : null
