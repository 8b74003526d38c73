/** Each batch of files travels as one archive, split into parts so that no request gets too large. */
import { mkdtemp, realpath, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Listing } from '../listing'

export const PART_BYTES = 3 * 2 ** 20
export const PARTS_IN_FLIGHT = 3
const BATCH_BYTES = 48 * 2 ** 20
const BATCH_FILES = 2000

export function batches(paths: string[], listing: Listing): string[][] {
  const all: string[][] = []
  let bytes = 0
  for (const path of paths) {
    const size = listing.get(path)?.s ?? 0
    const open = all.at(-1)
    if (open && open.length < BATCH_FILES && bytes + size <= BATCH_BYTES) {
      open.push(path)
      bytes += size
    } else {
      all.push([path])
      bytes = size
    }
  }
  return all
}

export const partIndexes = (count: number): number[] => Array.from({ length: count }, (_, index) => index)

export const partName = (index: number): string => `part-${String(index).padStart(4, '0')}`

/** Passes a path without links. */
export async function inTemporaryFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), 'nuvro-cf-'))
  try {
    return await work(await realpath(folder))
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
