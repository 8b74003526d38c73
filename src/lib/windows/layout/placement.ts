/** The position of a new window. */
import { numberOf, recordOf } from '../../base/json/fields'
import { cellRect, MIN_WINDOW_HEIGHT, MIN_WINDOW_WIDTH, maxColumnsFor, type Rectangle } from './grid'

export const FALLBACK_WINDOW = { width: 960, height: 720 }
const FIRST_WINDOW_MAX = { width: 1440, height: 900 }
const FIRST_WINDOW_SHARE = 0.92
const CASCADE_PX = 28
const SMALLEST_SIDE = 200

/** For a window without saved bounds. `open` lists the open ones in the order of opening. */
export function newWindowBounds(area: Rectangle, open: readonly Rectangle[]): Rectangle {
  if (area.width < MIN_WINDOW_WIDTH || area.height < MIN_WINDOW_HEIGHT) return fallbackWindowBounds(area)
  return open.length === 0 ? firstWindowBounds(area) : nextWindowBounds(area, open)
}

/** Moves the bounds onto the most suitable display, and shrinks them if necessary. */
export function clampToDisplay(
  screen: { getDisplayMatching(bounds: Rectangle): { workArea: Rectangle } },
  bounds: Rectangle,
): Rectangle {
  const area = screen.getDisplayMatching(bounds).workArea
  const width = Math.min(Math.round(bounds.width), area.width)
  const height = Math.min(Math.round(bounds.height), area.height)
  return {
    x: Math.min(Math.max(Math.round(bounds.x), area.x), area.x + area.width - width),
    y: Math.min(Math.max(Math.round(bounds.y), area.y), area.y + area.height - height),
    width,
    height,
  }
}

/** Undefined unless the value is a rectangle large enough to find the window again. */
export function validBounds(value: unknown): Rectangle | undefined {
  const fields = recordOf(value)
  const side = (name: keyof Rectangle) => numberOf(fields[name]) ?? Number.NaN
  const bounds = { x: side('x'), y: side('y'), width: side('width'), height: side('height') }
  const isLargeEnough = bounds.width >= SMALLEST_SIDE && bounds.height >= SMALLEST_SIDE
  return isLargeEnough && Number.isFinite(bounds.x + bounds.y) ? bounds : undefined
}

const fallbackWindowBounds = (area: Rectangle): Rectangle =>
  centred(area, Math.min(FALLBACK_WINDOW.width, area.width), Math.min(FALLBACK_WINDOW.height, area.height))

const firstWindowBounds = (area: Rectangle): Rectangle =>
  centred(
    area,
    Math.round(Math.min(FIRST_WINDOW_MAX.width, area.width * FIRST_WINDOW_SHARE)),
    Math.round(Math.min(FIRST_WINDOW_MAX.height, area.height * FIRST_WINDOW_SHARE)),
  )

/** The free cell that covers the open windows least. In a full grid, slightly beside the newest window. */
function nextWindowBounds(area: Rectangle, open: readonly Rectangle[]): Rectangle {
  const columns = maxColumnsFor(area.width)
  const cells = Array.from({ length: columns * 2 }, (_, index) => cellRect(area, columns, 2, index))
  const covered = (cell: Rectangle) => open.reduce((sum, window) => sum + overlap(cell, window), 0)
  const [free] = cells
    .filter(cell => !open.some(window => holdsCentre(cell, window)))
    .sort((one, other) => covered(one) - covered(other))
  if (free) return free

  const stepFrom = ({ x, y }: Rectangle) => ({ ...cells[0]!, x: x + CASCADE_PX, y: y + CASCADE_PX })
  const newest = open.at(-1)!
  const next = stepFrom(newest)
  const fits = next.x + next.width <= area.x + area.width && next.y + next.height <= area.y + area.height
  return holdsCentre(area, newest) && fits ? next : stepFrom(area)
}

const centred = (area: Rectangle, width: number, height: number): Rectangle => ({
  x: Math.round(area.x + (area.width - width) / 2),
  y: Math.round(area.y + (area.height - height) / 2),
  width,
  height,
})

function holdsCentre(cell: Rectangle, window: Rectangle): boolean {
  const x = window.x + window.width / 2
  const y = window.y + window.height / 2
  return x >= cell.x && x < cell.x + cell.width && y >= cell.y && y < cell.y + cell.height
}

function overlap(a: Rectangle, b: Rectangle): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y)
  return Math.max(width, 0) * Math.max(height, 0)
}
