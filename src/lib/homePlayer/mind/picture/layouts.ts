/** The positions of each shape's boxes, and the lines between them. All boxes of a picture have the same size. */
import type { MindIdea } from '../../../../types'

export const CANVAS_WIDTH = 640

const [LEFT, MIDDLE, RIGHT] = [160, 320, 480]
const LEAST_HEIGHT = 360
/** The gap between a box and a line that points at it. */
const GAP = 4
const [UP, DOWN] = [-Math.PI / 2, Math.PI / 2]

export type Point = [x: number, y: number]

export interface Boxes {
  count: number
  width: number
  height: number
}

interface Measures extends Boxes {
  /** The distance between the centres of one box and the next below it. */
  pitch: number
  /** Too wide for two boxes side by side. */
  isWide: boolean
  /** The x of a line that runs beside a single column. */
  rail: number
}

export interface Layout {
  canvasHeight: number
  /** The boxes' centres, in the order of the labels. */
  centres: Point[]
  /** As path data. */
  lines: string[]
  circles?: { centre: Point; radius: number }[]
}

export function layOut(shape: MindIdea['shape'], boxes: Boxes): Layout {
  const { width, height } = boxes
  const measures = { ...boxes, pitch: height + 28, isWide: width > 264, rail: (CANVAS_WIDTH - width) / 4 }
  return { stack, flow, contrast, loop, target, tree }[shape](measures)
}

function stack(measures: Measures): Layout {
  const { canvasHeight, centres } = grid(measures, 1)
  return { canvasHeight, centres, lines: [] }
}

/** With two columns, the direction alternates from row to row. */
function flow(measures: Measures): Layout {
  const { canvasHeight, centres: placed } = grid(measures, measures.isWide ? 1 : 2)
  const centres = placed.map(([x, y], index): Point => [Math.floor(index / 2) % 2 ? CANVAS_WIDTH - x : x, y])
  return { canvasHeight, centres, lines: arrowsAlong(centres, measures) }
}

function contrast(measures: Measures): Layout {
  const { isWide, height, pitch } = measures
  const { canvasHeight, centres, top } = grid(measures, isWide ? 1 : 2)
  const lines = isWide
    ? centres.slice(0, -1).map(([, y]) => line([24, y + pitch / 2], [616, y + pitch / 2]))
    : [line([MIDDLE, top - height / 2], [MIDDLE, canvasHeight - top + height / 2])]
  return { canvasHeight, centres, lines }
}

/** Goes down on the left and up on the right; a single column returns along the rail. */
function loop(measures: Measures): Layout {
  const { count, height, pitch, isWide, rail } = measures
  const leftCount = isWide ? count : Math.ceil(count / 2)
  const canvasHeight = Math.max(LEAST_HEIGHT, (leftCount - 1) * pitch + height + 144)
  const top = 72 + height / 2
  const column = (x: number, boxes: number, from: number, to: number) =>
    times(
      boxes,
      (index): Point => [x, boxes === 1 ? canvasHeight / 2 : from + ((to - from) * index) / (boxes - 1)],
    )
  const left = column(isWide ? MIDDLE : LEFT, leftCount, top, canvasHeight - top)
  const right = column(RIGHT, count - leftCount, canvasHeight - top, top)

  const above = ([x, y]: Point): Point => [x, y - height / 2 - GAP]
  const below = ([x, y]: Point): Point => [x, y + height / 2 + GAP]
  const curve = (from: Point, viaY: number, to: Point) => `C${path([from[0], viaY], [to[0], viaY], to)}`
  const [first, last, floor] = [left[0]!, left.at(-1)!, canvasHeight - 12]
  const [start, end] = [below(last), above(first)]

  function aroundTheRail(): string[] {
    const [low, high]: [Point, Point] = [
      [rail, last[1]],
      [rail, first[1]],
    ]
    return [`M${path(start)} ${curve(start, floor, low)} L${path(high)} ${curve(high, 12, end)}`]
  }
  function throughTheRight(): string[] {
    const [entry, exit] = [below(right[0]!), above(right.at(-1)!)]
    return [
      `M${path(start)} ${curve(start, floor, entry)}`,
      head(entry, UP),
      `M${path(exit)} ${curve(exit, 12, end)}`,
    ]
  }

  const arrows = [left, right].flatMap(centres => arrowsAlong(centres, measures))
  const lines = [...arrows, ...(isWide ? aroundTheRail() : throughTheRight()), head(end, DOWN)]
  return { canvasHeight, centres: [...left, ...right], lines }
}

function target({ count, width, height, pitch, isWide, rail }: Measures): Layout {
  const canvasHeight = Math.max(LEAST_HEIGHT, count * pitch + (isWide ? 184 : 20))
  const span = (count - 1) * pitch
  const centre: Point = isWide ? [MIDDLE, 96] : [128, canvasHeight / 2]
  const x = isWide ? MIDDLE : 576 - width / 2
  const top = isWide ? canvasHeight - 32 - height / 2 - span : (canvasHeight - span) / 2
  const centres = times(count, (index): Point => [x, top + index * pitch])
  const spokes = centres.map(([, y]) => line(isWide ? [rail, y] : centre, [x - width / 2 - GAP, y]))
  const toSpokes = isWide ? [line([MIDDLE - 64, 96], [rail, 96]), line([rail, 96], [rail, top + span])] : []
  const circles = [64, 42, 20].map(radius => ({ centre, radius }))
  return { canvasHeight, centres, circles, lines: [...toSpokes, ...spokes] }
}

/** The first label is the root. */
function tree({ count, width, height, pitch, isWide, rail }: Measures): Layout {
  const columns = isWide || count === 2 ? 1 : 2
  const levels = Math.ceil((count - 1) / columns)
  const canvasHeight = Math.max(LEAST_HEIGHT, (levels + 1) * pitch + 48)
  const top = (canvasHeight - levels * pitch) / 2
  const bottom = top + levels * pitch
  const children = rowsOf(count - 1, columns, top + pitch, pitch)
  const centres: Point[] = [[MIDDLE, top], ...children]
  const nearEdge = (x: number) => (x < MIDDLE ? x + width / 2 : x - width / 2)
  const lines = isWide
    ? [line([rail, top], [rail, bottom]), ...centres.map(([x, y]) => line([rail, y], [nearEdge(x), y]))]
    : [
        line([MIDDLE, top + height / 2], [MIDDLE, bottom]),
        ...children.map(([x, y]) => line([MIDDLE, y], [nearEdge(x), y])),
      ]
  return { canvasHeight, centres, lines }
}

/** Rows centred on a canvas that is just high enough. */
function grid({ count, pitch }: Measures, columns: 1 | 2) {
  const rows = Math.ceil(count / columns)
  const canvasHeight = Math.max(LEAST_HEIGHT, rows * pitch + 20)
  const top = (canvasHeight - (rows - 1) * pitch) / 2
  return { canvasHeight, top, centres: rowsOf(count, columns, top, pitch) }
}

const rowsOf = (count: number, columns: 1 | 2, top: number, pitch: number): Point[] =>
  times(count, index => [
    columns === 1 ? MIDDLE : index % 2 ? RIGHT : LEFT,
    top + Math.floor(index / columns) * pitch,
  ])

/** Arrows from each box to the next, which is above, below or beside it. */
function arrowsAlong(centres: Point[], { width, height }: Boxes): string[] {
  return centres.slice(1).flatMap(([toX, toY], index) => {
    const [x, y] = centres[index]!
    const dx = Math.sign(toX - x) * (width / 2 + GAP)
    const dy = Math.sign(toY - y) * (height / 2 + GAP)
    const tip: Point = [toX - dx, toY - dy]
    return [line([x + dx, y + dy], tip), head(tip, Math.atan2(dy, dx))]
  })
}

function head([x, y]: Point, angle: number): string {
  const wing = (turn: number) =>
    `${(x - 9 * Math.cos(angle + turn)).toFixed(1)} ${(y - 9 * Math.sin(angle + turn)).toFixed(1)}`
  return `M${wing(-0.5)} L${x} ${y} L${wing(0.5)}`
}

const line = (from: Point, to: Point): string => `M${path(from)} L${path(to)}`

const path = (...points: Point[]): string => points.flat().join(' ')

const times = <Item>(length: number, make: (index: number) => Item): Item[] =>
  Array.from({ length }, (_, index) => make(index))
