/**
 * Taps on the orb used to leave a chat each, which nobody ever opens again. Puts away the old ones, and of those that
 * are called the same all but the latest.
 */
import type { ThreadSummary } from '../../types'
import { DAY_MS, MINUTE_MS } from '../base/durations'
import type { ThreadFiles } from './threadFiles'

const SWEEP_EVERY_MS = 10 * MINUTE_MS
const KEPT_MS = 2 * DAY_MS

export function createBackgroundTapSweep(
  { updateThreadFile }: Pick<ThreadFiles, 'updateThreadFile'>,
  now = Date.now,
) {
  const sweptAt = new Map<string, number>()

  /** Answers the ids of the chats that are to be shown as archived. */
  return async function sweepDovuvuruBgEphemera(
    projectId: string,
    threads: readonly ThreadSummary[],
  ): Promise<Set<string>> {
    const isEarly = now() - (sweptAt.get(projectId) ?? Number.NEGATIVE_INFINITY) < SWEEP_EVERY_MS
    if (!projectId || threads.length === 0 || isEarly) return new Set()
    sweptAt.set(projectId, now())
    const taps = threads.filter(
      ({ id, archivedAt }) => !archivedAt && id.startsWith(`desk_${projectId}_dovuvuru_bg_`),
    )
    const chosen = spareTaps(taps, now() - KEPT_MS)
    for (const id of chosen) {
      await updateThreadFile(projectId, id, stored =>
        stored && !stored.archivedAt ? { ...stored, archivedAt: now() } : null,
      ).catch(() => {
        // The next sweep tries again.
      })
    }
    return chosen
  }
}

function spareTaps(taps: readonly ThreadSummary[], keptSince: number): Set<string> {
  const spare = new Set<string>()
  const latest = new Map<string, ThreadSummary>()
  for (const tap of taps) {
    if ((tap.updatedAt ?? 0) < keptSince) spare.add(tap.id)
    const name = (tap.title ?? '')
      .toLowerCase()
      .replace(/[^a-z\d]+/g, ' ')
      .trim()
    if (!name) continue
    const other = latest.get(name)
    const isLatest = !other || (tap.updatedAt ?? 0) >= (other.updatedAt ?? 0)
    if (other) spare.add(isLatest ? other.id : tap.id)
    if (isLatest) latest.set(name, tap)
  }
  return spare
}
