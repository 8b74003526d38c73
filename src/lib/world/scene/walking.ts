/** Where figures may stand, and how they walk from one point to another. */
import type { BorderTree } from './border'
import { type Area, contains, distance, isInVillage, isOnWalkAreas, type Point, WALK_AREAS } from './village'
import { isBlockedInWild } from './wilderness'

export const LONGEST_FRAME_SECONDS = 0.1
const WALKER_SPEED = 150

export interface Walker {
  point: Point
  /** The key of the walker's destination. */
  destination: string
  route: Point[]
}

export interface Obstacles {
  seed: string
  trees: readonly BorderTree[]
  /** The positions of standing teammates and feature places. */
  footprints: readonly Point[]
}

export function isWalkable(point: Point, { seed, trees, footprints }: Obstacles): boolean {
  const { x, y } = point
  if (trees.some(tree => distance(tree, point) < tree.radius / 2)) return false
  if (footprints.some(spot => Math.abs(x - spot.x) < 32 && y > spot.y - 65 && y < spot.y + 10)) return false
  return isInVillage(point) ? isOnWalkAreas(point) : !isBlockedInWild(seed, point)
}

/** The shortest way through the middles of the places where areas meet, without its start. Empty if there is none. */
export function findWalkRoute(start: Point, end: Point, areas: readonly Area[] = WALK_AREAS): Point[] {
  const crossings = areas.flatMap((one, at) => areas.slice(at + 1).flatMap(other => crossingOf(one, other)))
  const open = [start, end, ...crossings].map((point, at) => ({
    point,
    cost: at ? Infinity : 0,
    route: [] as Point[],
  }))
  const goal = open[1]!
  for (;;) {
    const nearest = open.reduce((best, node) => (node.cost < best.cost ? node : best))
    if (nearest === goal || nearest.cost === Infinity) return goal.route
    open.splice(open.indexOf(nearest), 1)
    for (const node of open) {
      const cost = nearest.cost + distance(nearest.point, node.point)
      if (cost < node.cost && areas.some(area => contains(area, nearest.point) && contains(area, node.point)))
        Object.assign(node, { cost, route: [...nearest.route, node.point] })
    }
  }
}

export function stepWalker(
  walker: Walker,
  destination: string,
  place: Point,
  seconds: number,
  isInstant = false,
): Walker {
  const isNew = destination !== walker.destination
  if (isInstant) return { destination, point: isNew ? place : walker.point, route: [] }
  const route = isNew ? findWalkRoute(walker.point, place) : walker.route
  const reach = WALKER_SPEED * Math.min(Math.max(seconds, 0), LONGEST_FRAME_SECONDS)
  return { destination, ...followRoute(walker.point, route, reach) }
}

export function followRoute(point: Point, route: Point[], reach: number): Pick<Walker, 'point' | 'route'> {
  const [next, ...rest] = route
  if (!next) return { point, route }
  const gap = distance(point, next)
  if (gap <= reach) return followRoute(next, rest, reach - gap)
  return {
    point: {
      x: point.x + ((next.x - point.x) * reach) / gap,
      y: point.y + ((next.y - point.y) * reach) / gap,
    },
    route,
  }
}

function crossingOf(one: Area, other: Area): Point[] {
  const [left, right] = [Math.max(one.left, other.left), Math.min(one.right, other.right)]
  const [top, bottom] = [Math.max(one.top, other.top), Math.min(one.bottom, other.bottom)]
  return left <= right && top <= bottom ? [{ x: (left + right) / 2, y: (top + bottom) / 2 }] : []
}
