/** Grids of windows on a work area. If there isn't enough room, cells overlap evenly instead of leaving the screen. */

export interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

export const MIN_WINDOW_WIDTH = 600
export const MIN_WINDOW_HEIGHT = 480
const THREE_COLUMN_MIN_AREA_WIDTH = 2100

export const maxColumnsFor = (areaWidth: number): number => (areaWidth < THREE_COLUMN_MIN_AREA_WIDTH ? 2 : 3)

/** The grid for `count` windows. */
export function gridFor(count: number, areaWidth: number): { columns: number; rows: number } {
  if (count <= 2) return { columns: Math.max(count, 1), rows: 1 }
  if (maxColumnsFor(areaWidth) === 2) return { columns: 2, rows: Math.ceil(count / 2) }
  if (count <= 6) return { columns: 3, rows: 2 }
  const columns = Math.ceil(Math.sqrt(count))
  return { columns, rows: Math.ceil(count / columns) }
}

/** Cells are numbered row by row, from the left. */
export function cellRect(area: Rectangle, columns: number, rows: number, index: number): Rectangle {
  const [x, width] = cellSpan(area.x, area.width, columns, index % columns, MIN_WINDOW_WIDTH)
  const [y, height] = cellSpan(area.y, area.height, rows, Math.floor(index / columns), MIN_WINDOW_HEIGHT)
  return { x, y, width, height }
}

export const cellsOverlap = (area: Rectangle, columns: number, rows: number): boolean =>
  area.width / columns < MIN_WINDOW_WIDTH || area.height / rows < MIN_WINDOW_HEIGHT

function cellSpan(
  start: number,
  length: number,
  count: number,
  index: number,
  minimum: number,
): [from: number, size: number] {
  if (length / count >= minimum) {
    const edge = (at: number) => Math.round(start + (at * length) / count)
    return [edge(index), edge(index + 1) - edge(index)]
  }
  const size = Math.min(minimum, length)
  const step = count > 1 ? (length - size) / (count - 1) : 0
  return [Math.round(start + index * step), size]
}
