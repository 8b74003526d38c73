/** What a page or the person's voice asks of the loop. None of it is checked yet. */
export interface LoopRequest {
  execute?: boolean
  limit?: unknown
  ticks?: unknown
  intervalMinutes?: unknown
  mode?: unknown
  infinite?: unknown
  minutes?: unknown
  runAtLoad?: unknown
  /** Never a page's word. */
  enabledBy?: string
}

export const modeOf = ({ execute }: LoopRequest) => (execute ? 'execute' : 'dry-run')

/** `otherwise` replaces 0 and non-numbers. Fractions stay. */
export const numberBetween = (value: unknown, least: number, most: number, otherwise = least): number =>
  Math.min(Math.max(Number(value) || otherwise, least), most)

export interface DurationPlan {
  infinite: boolean
  /** These two are 0 for an endless run. */
  minutes: number
  ticks: number
  intervalMinutes: number
}

export function planTeamHubDuration(request: LoopRequest): DurationPlan {
  const infinite = String(request.mode).toLowerCase() === 'infinity' || request.infinite === true
  const asked = Number(request.intervalMinutes)
  const intervalMinutes = numberBetween(
    Number.isFinite(asked) && asked > 0 ? asked : 0,
    1,
    60,
    infinite ? 15 : 1,
  )
  if (infinite) return { infinite, minutes: 0, ticks: 0, intervalMinutes }
  const minutes = numberBetween(request.minutes, 1, 60)
  return {
    infinite,
    minutes,
    ticks: numberBetween(Math.floor(minutes / intervalMinutes) + 1, 2, 61),
    intervalMinutes,
  }
}
