/** The belt of forest that hides the edge of the village's picture, and the gaps where its roads leave. */
import { hashOf } from './random'
import { HEIGHT, type Point, WIDTH } from './village'

const EDGES = ['top', 'right', 'bottom', 'left'] as const
type Edge = (typeof EDGES)[number]

export interface PictureExit {
  edge: Edge
  start: number
  end: number
}

export interface BorderTree extends Point {
  radius: number
  variant: number
}

interface Picture {
  /** Red, green, blue and alpha of each pixel. */
  data: ArrayLike<number>
  width: number
  height: number
}

export function scanPictureExits({ data, width, height }: Picture): PictureExit[] {
  function isRoadColoured({ x, y }: Point): boolean {
    const [red = 0, green = 0, blue = 0] = [0, 1, 2].map(part => data[4 * (y * width + x) + part])
    return red > 65 && red < 210 && Math.abs(red - green) < 25 && Math.abs(green - blue) < 36
  }
  return EDGES.flatMap(edge => {
    const runs: { first: number; last: number }[] = []
    for (let along = 0; along < lengthOf(edge, width, height); along += 8) {
      const samples = [0, 8, 16, 24, 32].map(depth => pointAt(edge, along, -depth, width - 1, height - 1))
      if (samples.filter(isRoadColoured).length < 3) continue
      const run = runs.at(-1)
      // A gap of up to four positions doesn't end a run of road.
      if (run && along - run.last <= 40) run.last = along
      else runs.push({ first: along, last: along })
    }
    return runs
      .filter(({ first, last }) => last - first >= 48)
      .map(({ first, last }) => ({ edge, start: first, end: last + 8 }))
  })
}

export function placeBorderTrees(exits: readonly PictureExit[]): BorderTree[] {
  const trees: BorderTree[] = []
  for (const [index, edge] of EDGES.entries()) {
    const length = lengthOf(edge, WIDTH, HEIGHT)
    for (let position = 20; position < length; ) {
      const lot = hashOf('village-tree', position, index)
      const along = position + (lot % 31) - 15
      const radius = 24 + ((lot >>> 8) % 30)
      position += 38 + ((lot >>> 17) % 30)
      const isInRoad = exits.some(
        exit => exit.edge === edge && along > exit.start - radius && along < exit.end + radius,
      )
      if (along < 0 || along >= length || isInRoad) continue
      const outside = 10 + 50 * Math.sin(along / 140 + 1.7 * index) + ((lot >>> 16) % 27) - 13
      trees.push({ ...pointAt(edge, along, outside, WIDTH, HEIGHT), radius, variant: (lot >>> 24) % 4 })
    }
  }
  return trees
}

const lengthOf = (edge: Edge, width: number, height: number) =>
  edge === 'top' || edge === 'bottom' ? width : height

const pointAt = (edge: Edge, along: number, outside: number, right: number, bottom: number): Point =>
  ({
    top: { x: along, y: 0 - outside },
    right: { x: right + outside, y: along },
    bottom: { x: along, y: bottom + outside },
    left: { x: 0 - outside, y: along },
  })[edge]
