/** The person's own figure: it follows the held keys, or else the route to the last press. */
import { distance, isInVillage, isOnWalkAreas, type Point } from '../../../lib/world/scene/village'
import { findWalkRoute, followRoute, isWalkable, type Obstacles } from '../../../lib/world/scene/walking'
import type { Facing } from './art/figures'
import type { Figure } from './drawScene'

const SPEED = { walking: 190, running: 360 }
const KEYS = {
  left: ['a', 'arrowleft'],
  right: ['d', 'arrowright'],
  up: ['w', 'arrowup'],
  down: ['s', 'arrowdown'],
}

export const isMovementKey = (key: string): boolean => Object.values(KEYS).flat().includes(key)

export function facingOf(from: Point, to: Point): Facing {
  if (Math.abs(to.x - from.x) > Math.abs(to.y - from.y)) return to.x < from.x ? 'left' : 'right'
  return to.y < from.y ? 'up' : 'down'
}

export function createAvatar(start: Point) {
  const figure: Figure = { point: start, facing: 'down', isWalking: false }
  const pressed = new Set<string>()
  let route: Point[] = []
  let followsStreets = false

  const held = (facing: Facing) => Number(KEYS[facing].some(key => pressed.has(key)))

  return {
    figure,
    isUnderWay: (): boolean => route.length > 0 || [...pressed].some(isMovementKey),
    release: (key?: string): void => (key ? void pressed.delete(key) : pressed.clear()),

    press(key: string): void {
      pressed.add(key)
      if (isMovementKey(key)) route = []
    },

    halt(): void {
      pressed.clear()
      route = []
    },

    walkTo(point: Point): void {
      pressed.clear()
      followsStreets = isInVillage(point) && isOnWalkAreas(figure.point)
      route = followsStreets ? findWalkRoute(figure.point, point) : [point]
    },

    step(seconds: number, obstacles: Obstacles): void {
      const from = figure.point
      const reach = seconds * (pressed.has('shift') ? SPEED.running : SPEED.walking)
      const [dx, dy] = [held('right') - held('left'), held('down') - held('up')]
      const heading = dx || dy ? [{ x: from.x + 1000 * dx, y: from.y + 1000 * dy }] : route
      const { point: to, route: rest } = followRoute(from, heading, reach)
      // On a route along the streets, the figure may pass through others; and where it stands in an obstacle, it can
      // always leave.
      const isFree = (route.length > 0 && followsStreets) || !isWalkable(from, obstacles)
      const slides = [to, { x: to.x, y: from.y }, { x: from.x, y: to.y }]
      const next = isFree ? to : (slides.find(point => isWalkable(point, obstacles)) ?? from)
      const isStuck = next !== to && distance(from, next) < reach / 4
      if (route.length > 0) route = isStuck ? [] : next === to ? rest : route
      if (distance(from, to) > 0) figure.facing = facingOf(from, to)
      figure.isWalking = distance(from, next) > 0
      figure.point = next
    },
  }
}
