/** The nine named places of the screen and of the front window, in global points, which may be negative. */
import { clampInteger } from '../../../base/text/clampInteger'
import type { Rectangle } from '../../../windows/layout/grid'
import type { Desktop, Display, Point } from '../desktop'
import { FRONT_PROCESS, systemEvents } from '../mac/appleScript'
import { fail, rowOf } from '../outcome'

type Edge = 'start' | 'middle' | 'end'

const PLACES: Record<string, [label: string, column: Edge, row: Edge]> = {
  center: ['center', 'middle', 'middle'],
  top_center: ['top center', 'middle', 'start'],
  bottom_center: ['bottom center', 'middle', 'end'],
  left_center: ['left side', 'start', 'middle'],
  right_center: ['right side', 'end', 'middle'],
  top_left: ['top-left', 'start', 'start'],
  top_right: ['top-right', 'end', 'start'],
  bottom_left: ['bottom-left', 'start', 'end'],
  bottom_right: ['bottom-right', 'end', 'end'],
}

/** The screen or the front window. */
export interface Surface {
  placeOf(target: string, refusal: string): { label: string; point: Point }
  /** The refusals of a name that is none of the nine. */
  unsupported: Record<'target' | 'dragTo' | 'dragBetween', string>
  /** The front window's bounds. Undefined for the screen. */
  facts?: { windowBounds: Rectangle }
}

export type FindSurface = (desktop: Desktop) => Promise<Surface>

export const onScreen: FindSurface = async ({ screen }) => ({
  placeOf(target, refusal) {
    const { label, point } = placeIn(
      workAreaOf(screen.getPrimaryDisplay()) ?? fail(refusal),
      [24, 96],
      target,
      refusal,
    )
    return { label: `${label} of the screen`, point }
  },
  unsupported: {
    target: 'Unsupported mouse target.',
    dragTo: 'Unsupported mouse drag target.',
    dragBetween: 'Unsupported mouse drag target.',
  },
})

export const inWindow: FindSurface = async desktop => {
  const windowBounds = await frontVoiceWindowBounds(desktop)
  return {
    placeOf(target, refusal) {
      const { label, point } = placeIn(windowBounds, [12, 64], target, refusal)
      return { label: `${label} of the current window`, point: clampVoiceMousePoint(desktop, point, refusal) }
    },
    unsupported: {
      target: 'Unsupported window mouse target.',
      dragTo: 'Unsupported window mouse target.',
      dragBetween: 'Unsupported window mouse drag target.',
    },
    facts: { windowBounds },
  }
}

export const NO_POSITION = 'Could not resolve mouse position.'

export const workAreaOf = (display: Display | undefined): Rectangle | undefined =>
  display?.workArea ?? display?.bounds

export const workAreaNear = ({ screen }: Desktop, point: Point): Rectangle | undefined =>
  workAreaOf(screen.getDisplayNearestPoint(point) ?? screen.getPrimaryDisplay())

/** To the last point inside the nearest display's work area. */
export function clampVoiceMousePoint(desktop: Desktop, point: Point, noDisplay = NO_POSITION): Point {
  const { x, y, width, height } = workAreaNear(desktop, point) ?? fail(noDisplay)
  return { x: clampInteger(point.x, x, x + width - 1, x), y: clampInteger(point.y, y, y + height - 1, y) }
}

export async function frontVoiceWindowBounds({ mac }: Desktop): Promise<Rectangle> {
  const script = systemEvents(
    `tell (${FRONT_PROCESS})`,
    'if not (exists window 1) then error "No front window."',
    'set {x, y} to position of window 1',
    'set {w, h} to size of window 1',
    'end tell',
    'return (x as text) & "," & y & "," & w & "," & h',
  )
  const [x = 0, y = 0, width = 0, height = 0] =
    numbersIn(await mac.script(script, 4000), 4) ?? fail('Could not read front window bounds.')
  return { x, y, width, height }
}

/** Null unless the text is so many numbers with commas between them. */
export function numbersIn(text: string, count: number): number[] | null {
  const numbers = text.split(',').map(piece => (piece.trim() ? Number(piece) : Number.NaN))
  return numbers.length === count && numbers.every(Number.isFinite) ? numbers : null
}

function placeIn(
  area: Rectangle,
  [leastInset, mostInset]: [number, number],
  target: string,
  refusal: string,
) {
  const [label, column, row] = rowOf(PLACES, target, refusal)
  function offset(edge: Edge, size: number): number {
    const inset = clampInteger(size * 0.08, leastInset, mostInset, leastInset)
    return { start: inset, middle: Math.round(size / 2), end: size - inset }[edge]
  }
  return { label, point: { x: area.x + offset(column, area.width), y: area.y + offset(row, area.height) } }
}
