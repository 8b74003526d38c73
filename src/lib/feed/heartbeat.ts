/** One timer for all local projects, which asks their members for work. It runs only while somebody could answer. */

import { MINUTE_MS } from '../base/durations'
import type { KeyedSource, LocalSource } from './source'

const HEARTBEAT_MS = 10 * MINUTE_MS

export interface PowerEvents {
  on(event: 'suspend' | 'resume', listener: () => void): unknown
}

export type Heartbeat = ReturnType<typeof createHeartbeat>

export function createHeartbeat(ping: (source: LocalSource) => Promise<unknown>) {
  const onByProject = new Map<string, { source: LocalSource; on: number }>()
  const quietAfterClear = new Set<string>()
  const state = { isEnabled: false, isPaused: false }
  let timer: NodeJS.Timeout | undefined

  return {
    start(power: PowerEvents): void {
      update({ isEnabled: true })
      power.on('suspend', () => update({ isPaused: true }))
      power.on('resume', () => update({ isPaused: false }))
    },

    stop: () => update({ isEnabled: false }),

    /** Notes how many of a project's members are on. A business computer has a heartbeat of its own. */
    countMembers(source: KeyedSource, count: (before: number) => number): void {
      if (source.kind !== 'local') return
      onByProject.set(source.key, { source, on: Math.max(0, count(onByProject.get(source.key)?.on ?? 0)) })
      update()
    },

    /** A cleared feed stays as the person left it, until they speak up there. */
    keepQuiet: ({ key }: KeyedSource) => void quietAfterClear.add(key),
    endQuiet: ({ key }: KeyedSource) => void quietAfterClear.delete(key),
  }

  function update(change: Partial<typeof state> = {}): void {
    const { isEnabled, isPaused } = Object.assign(state, change)
    if (isEnabled && !isPaused && [...onByProject.values()].some(({ on }) => on > 0)) {
      timer ??= setInterval(beat, HEARTBEAT_MS).unref()
    } else {
      clearInterval(timer)
      timer = undefined
    }
  }

  async function beat(): Promise<void> {
    for (const { source, on } of onByProject.values()) {
      // One project's failure is no reason to pass over the next.
      if (timer && on > 0 && !quietAfterClear.has(source.key)) await ping(source).catch(() => {})
    }
  }
}
