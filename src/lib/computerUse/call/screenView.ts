/**
 * A model points at pixels of the screenshot it was given; the helper drives points. All displays share one space of
 * points, which begins at the main display's top left corner: one above or left of that has negative ones.
 */
import { type Fields, finiteNumber, recordOf } from '../../base/json/fields'

export const MAX_SCREENSHOT_LONG_SIDE = 1280

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Bounds extends Point, Size {}

export interface Display {
  id: unknown
  index: number
  count: number
  bounds: Bounds
}

/** What the model is looking at. */
export interface ScreenView {
  display: Display
  shot: Size
}

/** Takes what the helper reports. The size of a screenshot that was taken goes before the computed one. */
export function screenView(reported: unknown, screenshot?: unknown): ScreenView {
  const display = recordOf(reported)
  const { width, height } = recordOf(screenshot)
  return {
    display: {
      id: display.id ?? null,
      index: wholeNumberOf(display.index) ?? 0,
      count: wholeNumberOf(display.count) ?? 1,
      bounds: displayBounds(display),
    },
    shot: isPositive(width) && isPositive(height) ? { width, height } : screenshotSize(display),
  }
}

export function screenshotSize(display: Fields, maxLongSide = MAX_SCREENSHOT_LONG_SIDE): Size {
  const pixels = (side: keyof Size) =>
    [display[`pixel_${side}`], display[side], recordOf(display.bounds)[side]].find(isPositive) ?? 1
  const factor = Math.min(1, maxLongSide / Math.max(pixels('width'), pixels('height')))
  const scaled = (side: keyof Size) => Math.max(1, Math.round(pixels(side) * factor))
  return { width: scaled('width'), height: scaled('height') }
}

function displayBounds(display: Fields): Bounds {
  const bounds = recordOf(display.bounds)
  const length = (side: keyof Size) => Math.max(1, [bounds[side], display[side]].find(isPositive) ?? 1)
  return { ...pointOf(bounds), width: length('width'), height: length('height') }
}

export const shotToPoints = ({ display: { bounds }, shot }: ScreenView, x: number, y: number): Point => ({
  x: bounds.x + clamp((x * bounds.width) / shot.width, bounds.width - 1),
  y: bounds.y + clamp((y * bounds.height) / shot.height, bounds.height - 1),
})

export const pointsToShot = ({ display: { bounds }, shot }: ScreenView, x: number, y: number): Point => ({
  x: Math.round(((x - bounds.x) * shot.width) / bounds.width),
  y: Math.round(((y - bounds.y) * shot.height) / bounds.height),
})

export const pointOnDisplay = ({ display: { bounds } }: ScreenView, x: number, y: number): boolean =>
  x >= bounds.x && x < bounds.x + bounds.width && y >= bounds.y && y < bounds.y + bounds.height

export const outOfShot = ({ shot }: ScreenView, x: number, y: number): boolean =>
  x >= shot.width || y >= shot.height

export const displayReport = ({ display }: ScreenView): Display => structuredClone(display)

export const pointOf = ({ x, y }: Fields): Point => ({ x: finiteNumber(x) ?? 0, y: finiteNumber(y) ?? 0 })

const wholeNumberOf = (value: unknown): number | null => (Number.isInteger(value) ? (value as number) : null)

const isPositive = (value: unknown): value is number => (finiteNumber(value) ?? 0) > 0

const clamp = (value: number, most: number) => Math.min(Math.max(value, 0), most)
