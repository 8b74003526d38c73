/** Tells on which display something lies, and what has changed when displays are connected or removed. */
import type { Point, Rectangle } from './geometry'

export interface Display {
  id: number
  bounds: Rectangle
  /** The display's area without the system's bars. */
  workArea: Rectangle
  /** How many physical pixels make one pixel of a page. */
  scaleFactor: number
}

export type DisplayChange =
  | [event: 'display-added', display: Display]
  | [event: 'display-removed', display: Display]
  | [event: 'display-metrics-changed', display: Display, changedMetrics: string[]]

export function displayChanges(before: Display[], now: Display[]): DisplayChange[] {
  const added = now.filter(({ id }) => !before.some(display => display.id === id))
  const removed = before.filter(({ id }) => !now.some(display => display.id === id))
  const changed = now.flatMap((display): DisplayChange[] => {
    const known = before.find(({ id }) => id === display.id)
    const metrics = METRICS.filter(
      metric => known && JSON.stringify(known[metric]) !== JSON.stringify(display[metric]),
    )
    return metrics.length > 0 ? [['display-metrics-changed', display, metrics]] : []
  })
  return [
    ...added.map((display): DisplayChange => ['display-added', display]),
    ...removed.map((display): DisplayChange => ['display-removed', display]),
    ...changed,
  ]
}

const METRICS = ['bounds', 'workArea', 'scaleFactor'] as const

export const nearestDisplay = (displays: Display[], point: Point): Display =>
  best(displays, ({ bounds }) => -distance(bounds, point))

/** Returns the display that holds most of the rectangle, or the nearest one if none holds any of it. */
export function matchingDisplay(displays: Display[], rectangle: Rectangle): Display {
  const match = best(displays, ({ bounds }) => sharedArea(bounds, rectangle))
  if (sharedArea(match.bounds, rectangle) > 0) return match
  const { x, y, width, height } = rectangle
  return nearestDisplay(displays, { x: x + width / 2, y: y + height / 2 })
}

const best = (displays: Display[], score: (display: Display) => number): Display =>
  displays.reduce((found, display) => (score(display) > score(found) ? display : found))

function distance({ x, y, width, height }: Rectangle, point: Point): number {
  const dx = Math.max(x - point.x, 0, point.x - (x + width))
  const dy = Math.max(y - point.y, 0, point.y - (y + height))
  return Math.hypot(dx, dy)
}

function sharedArea(a: Rectangle, b: Rectangle): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y)
  return Math.max(width, 0) * Math.max(height, 0)
}
