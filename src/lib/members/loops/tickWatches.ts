/** Watches for members' results: one watch for each, for as long as the application runs. */
import { resolve } from 'node:path'
import { latestMemberTickMtime } from '../../memberRuns/memberRuns'
import { memberTickWatchKey } from '../identity'
import { listLocalMemberSlugsForProject } from '../roster/localTeam'
import type { LoopsNeighbours } from './neighbours'

const MEMBER_TICK_WATCH_RESCAN_MS = 60_000

export interface TickWatchesNeeds {
  tickWatcher: LoopsNeighbours['tickWatcher']
  now?: () => number
}

export type TickWatches = ReturnType<typeof createTickWatches>

export function createTickWatches({ tickWatcher, now = Date.now }: TickWatchesNeeds) {
  const watched = new Set<string>()
  /** By project root. */
  const scannedAt = new Map<string, number>()

  /** Only results newer than `initialMtimeMs` are news. */
  function watchMemberTickIfNeeded(root: string, slug: string, initialMtimeMs: number): void {
    const key = memberTickWatchKey(root, slug)
    if (watched.has(key)) return
    watched.add(key)
    tickWatcher.watch({ root, slug, initialMtimeMs })
  }

  async function ensureMemberTickWatchesForProject(project: string): Promise<void> {
    const root = resolve(project)
    const hasWatch = [...watched].some(key => key.startsWith(memberTickWatchKey(root, '')))
    if (hasWatch && now() - (scannedAt.get(root) ?? 0) < MEMBER_TICK_WATCH_RESCAN_MS) return
    scannedAt.set(root, now())
    for (const slug of await listLocalMemberSlugsForProject(root)) {
      if (!watched.has(memberTickWatchKey(root, slug)))
        watchMemberTickIfNeeded(root, slug, await latestMemberTickMtime(root, slug))
    }
  }

  return { watchMemberTickIfNeeded, ensureMemberTickWatchesForProject }
}
