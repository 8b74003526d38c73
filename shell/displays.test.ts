import { expect, test } from 'vitest'
import { type Display, displayChanges, matchingDisplay, nearestDisplay } from './displays'

function display(id: number, x: number, width: number, height = 1000): Display {
  const bounds = { x, y: 0, width, height }
  return { id, bounds, workArea: { ...bounds, y: 30, height: height - 30 }, scaleFactor: 1 }
}

/** The laptop, a large display to its right and a small one to its left. */
const laptop = display(1, 0, 1500)
const large = display(2, 1500, 2500, 1400)
const small = display(3, -800, 800, 600)
const desk = [laptop, large, small]

test.each([
  ['mostly on the right', { x: 1400, y: 50, width: 600, height: 400 }, large],
  ['where a display was that has gone', { x: -2500, y: 0, width: 600, height: 400 }, small],
  ['below the laptop', { x: 100, y: 1100, width: 600, height: 400 }, laptop],
])('a window %s belongs to the display that suits it best', (_, window, expected) => {
  expect(matchingDisplay(desk, window)).toBe(expected)
})

test('a point between displays belongs to the nearest one', () => {
  expect(nearestDisplay(desk, { x: -10, y: 650 })).toBe(laptop)
  expect(nearestDisplay(desk, { x: -100, y: 650 })).toBe(small)
})

test('unplugging one display and plugging in another tells of both, and of what moved', () => {
  const other = display(4, 1500, 1000)
  const taller = { ...laptop, workArea: laptop.bounds }
  expect(displayChanges([laptop, large], [taller, other])).toEqual([
    ['display-added', other],
    ['display-removed', large],
    ['display-metrics-changed', taller, ['workArea']],
  ])
})
