/**
 * One timer for all local projects, which asks their members for work. It runs only while somebody could answer, and
 * somebody looks: each round costs a run of every member who is on.
 */

import { MINUTE_MS } from '../base/durations'
import type { KeyedSource, LocalSource } from './source'

const HEARTBEAT_MS = 10 * MINUTE_MS
const MOST_UNSEEN_ROUNDS = 3

export interface PowerEvents {
  on(event: 'suspend' | 'resume', listener: () => void): unknown
}

export type Heartbeat = ReturnType<typeof createHeartbeat>

export function createHeartbeat(ping: (source: LocalSource) => Promise<unknown>) {
  /** `unseen` counts the rounds since the person last looked at the feed. */
  const onByProject = new Map<string, { source: LocalSource; on: number; unseen: number }>()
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
      const { on, unseen } = onByProject.get(source.key) ?? { on: 0, unseen: 0 }
      onByProject.set(source.key, { source, on: Math.max(0, count(on)), unseen })
      update()
    },

    /** Whether the project's members are asked again automatically. */
    asksAgain({ key }: KeyedSource): boolean {
      const project = onByProject.get(key)
      return project !== undefined && isWanted(project)
    },

    /** For a project that was removed. */
    forget({ key }: KeyedSource): void {
      onByProject.delete(key)
      update()
    },

    /** For a person's looks: an open feed reads itself. */
    noteLook,

    /** A cleared feed stays as the person left it, until they speak up there. */
    keepQuiet: ({ key }: KeyedSource) => void quietAfterClear.add(key),
    endQuiet(source: KeyedSource): void {
      quietAfterClear.delete(source.key)
      noteLook(source)
    },
  }

  function noteLook({ key }: KeyedSource): void {
    const project = onByProject.get(key)
    if (project) project.unseen = 0
    update()
  }

  function update(change: Partial<typeof state> = {}): void {
    const { isEnabled, isPaused } = Object.assign(state, change)
    if (isEnabled && !isPaused && [...onByProject.values()].some(isWanted)) {
      timer ??= setInterval(beat, HEARTBEAT_MS).unref()
    } else {
      clearInterval(timer)
      timer = undefined
    }
  }

  async function beat(): Promise<void> {
    for (const project of onByProject.values()) {
      const { source } = project
      if (!timer || !isWanted(project) || quietAfterClear.has(source.key)) continue
      project.unseen++
      // One project's failure doesn't stop the others.
      await ping(source).catch(() => {})
    }
    update()
  }
}

const isWanted = ({ on, unseen }: { on: number; unseen: number }) => on > 0 && unseen < MOST_UNSEEN_ROUNDS
