/** Which rows of a long list are on the page: those near the part that is seen, and those that were near it just now. */

export interface RowWindow {
  /** The first row, and the one behind the last. */
  from: number
  to: number
}

export interface View {
  /** Where the seen part begins, counted from the first row. */
  top: number
  height: number
}

/** In heights of the seen part: how far ahead rows are drawn, and how far behind they are kept. */
const AHEAD = 1
const KEPT = 4

export function nextRowWindow(heights: readonly number[], view: View, before: RowWindow): RowWindow {
  const near = rowsWithin(heights, view, AHEAD)
  const kept = rowsWithin(heights, view, KEPT)
  const from = Math.max(before.from, kept.from)
  const to = Math.min(before.to, kept.to)
  const next =
    from <= near.to && to >= near.from ? { from: Math.min(from, near.from), to: Math.max(to, near.to) } : near
  return next.from === before.from && next.to === before.to ? before : next
}

export const sumOf = (heights: readonly number[], from: number, to: number): number => {
  let sum = 0
  for (let row = from; row < to; row++) sum += heights[row]!
  return sum
}

function rowsWithin(heights: readonly number[], { top, height }: View, reach: number): RowWindow {
  const start = top - reach * height
  const end = top + height + reach * height
  let from = 0
  let passed = 0
  while (from < heights.length - 1 && passed + heights[from]! <= start) passed += heights[from++]!
  let to = from
  while (to < heights.length && passed < end) passed += heights[to++]!
  return { from, to: Math.max(to, Math.min(from + 1, heights.length)) }
}
