import { createStore } from 'zustand/vanilla'
import { MINUTE_MS } from '../../../lib/base/durations'
import type { WorldReplayRun } from '../../../types'
import { createAttempts, LOADING, type Reading, readWhile, ready } from './freshness'
import type { Surroundings } from './surroundings'
import type { Working } from './team'

export interface ReplayDay {
  from: number
  to: number
  runs: WorldReplayRun[]
  earlier: boolean
  capped: boolean
}

interface ReplayState {
  /** Undefined while the board is closed. */
  day?: Reading<ReplayDay>
  /** For each earlier day, the time before which it was requested. */
  history: string[]
  time: number
  isPlaying: boolean
}

/**
 * Time moves in minutes, so a run counts for every minute that it touches. Of a member's simultaneous runs, the later
 * counts.
 */
export function workingAt({ day, time }: Pick<ReplayState, 'day' | 'time'>): Working {
  const runs = ready(day)?.runs.filter(
    ({ start, end }) => Date.parse(start) < time + MINUTE_MS && Date.parse(end) >= time,
  )
  return new Map(runs?.map(({ slug, goal }) => [slug, goal]))
}

export function createReplay({ bridge, projectId }: Surroundings) {
  const state = createStore<ReplayState>(() => ({ history: [], time: 0, isPlaying: false }))
  const nextDay = createAttempts()

  function loadReplayDay(history: string[]): Promise<void> {
    state.setState({ day: LOADING, history, isPlaying: false })
    return readWhile(
      nextDay(() => state.getState().day !== undefined),
      () => bridge.worldLocalReplay(projectId, history.at(-1)),
      answer => {
        if (answer.status !== 'ready') return state.setState({ day: answer })
        const [from = 0, to = 0] = [answer.from, answer.to].map(time => Date.parse(time ?? '') || 0)
        const day = { ...answer, from, to, capped: answer.capped === true }
        state.setState(({ time }) => ({ day, time: to ? openingTime(day) : time }))
      },
    )
  }

  return {
    state,
    open: () => loadReplayDay([]),
    close: () => state.setState({ day: undefined, isPlaying: false }),
    seek: (time: number) => state.setState({ time }),
    laterDay: () => loadReplayDay(state.getState().history.slice(0, -1)),
    earlierDay: ({ from }: ReplayDay) =>
      loadReplayDay([...state.getState().history, new Date(from).toISOString()]),

    togglePlaying: (day: ReplayDay) =>
      state.setState(({ isPlaying, time }) => ({
        isPlaying: !isPlaying,
        time: !isPlaying && time >= day.to ? openingTime(day) : time,
      })),

    /** One step of playing: a minute while somebody works, else up to half an hour towards the next run. */
    advance({ runs, to }: ReplayDay): void {
      const { time } = state.getState()
      const nextRun = runs.map(({ start }) => Date.parse(start)).find(start => start > time) ?? to
      const idle = workingAt(state.getState()).size
        ? 0
        : Math.min(Math.floor((nextRun - time) / MINUTE_MS), 30)
      const next = Math.min(time + Math.max(idle, 1) * MINUTE_MS, to)
      state.setState({ time: next, isPlaying: next < to })
    },
  }
}

/** The first step of the slider at which somebody works. */
function openingTime({ from, to, runs: [first] }: ReplayDay): number {
  const start = first ? Math.min(Math.max(Date.parse(first.start), from), to) : from
  return start - ((start - from) % MINUTE_MS)
}
