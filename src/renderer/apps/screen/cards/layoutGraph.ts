/**
 * Nodes repel each other, and edges pull like springs. The random seed is the content, so a graph always looks the
 * same.
 */

import { ellipsize } from '../../../../lib/base/text/plainText'
import type { AppGraph } from '../../../../types'

const ROUNDS = 64
const MARGIN = 18
const SMALLEST_SIDE = 120

export function layoutGraph({ nodes, edges }: AppGraph) {
  const random = seededRandom(
    JSON.stringify([
      nodes.map(({ id, label }) => [id, label]),
      edges.map(({ from, to, weight }) => [from, to, weight]),
    ]),
  )
  const startRadius = nodes.length === 1 ? 0 : Math.max(72, 34 * Math.sqrt(nodes.length))
  const bodies = nodes.map(({ id, label, color, size = 12 }, at) => {
    const angle = (2 * Math.PI * at) / nodes.length + (random(at) - 0.5) * 0.26
    const distance = startRadius * (0.82 + random(at + 71) * 0.36)
    const [x, y] = [Math.cos(angle) * distance, Math.sin(angle) * distance]
    return { id, color, label: ellipsize(label ?? id, 22), radius: size, x, y, vx: 0, vy: 0 }
  })
  const byId = new Map(bodies.map(body => [body.id, body]))
  const links = edges.map(({ from, to, weight = 1, ...look }) => ({
    ...look,
    weight,
    from: byId.get(from)!,
    to: byId.get(to)!,
  }))
  type Body = (typeof bodies)[number]

  /** A negative force pushes them apart. */
  function pull(one: Body, other: Body, dx: number, dy: number, forceByDistance: number) {
    one.vx += dx * forceByDistance
    one.vy += dy * forceByDistance
    other.vx -= dx * forceByDistance
    other.vy -= dy * forceByDistance
  }

  for (let round = 0; round < ROUNDS; round++) {
    bodies.forEach((one, i) => {
      for (let j = i + 1; j < bodies.length; j++) {
        const other = bodies[j]!
        let dx = other.x - one.x
        let dy = other.y - one.y
        if (dx * dx + dy * dy < 0.01) {
          dx = random(i + j + round) - 0.5
          dy = random(i + j + round + 103) - 0.5
        }
        const squared = dx * dx + dy * dy || 0.01
        pull(one, other, dx, dy, -2100 / Math.max(36, squared) / Math.sqrt(squared))
      }
    })
    for (const { from, to, weight } of links) {
      const [dx, dy, strength] = [to.x - from.x, to.y - from.y, Math.sqrt(weight)]
      const distance = Math.max(1, Math.hypot(dx, dy))
      pull(from, to, dx, dy, ((distance - Math.max(44, 108 / strength)) * 0.032 * strength) / distance)
    }
    const step = (velocity: number) => Math.min(9, Math.max(-9, velocity)) * (1 - round / 72)
    for (const body of bodies) {
      body.vx = (body.vx - body.x * 0.014) * 0.72
      body.vy = (body.vy - body.y * 0.014) * 0.72
      body.x += step(body.vx)
      body.y += step(body.vy)
    }
  }

  const halfWidth = ({ radius, label }: Body) => Math.max(radius, Math.min(80, 3.2 * label.length))
  const [left, width] = span(bodies.flatMap(body => [body.x - halfWidth(body), body.x + halfWidth(body)]))
  const [top, height] = span(bodies.flatMap(({ y, radius }) => [y - radius, y + radius + 18]))
  return {
    nodes: bodies,
    edges: links,
    viewBox: [left, top, width, height].map(each => each.toFixed(1)).join(' '),
  }
}

function span(places: number[]): [start: number, length: number] {
  const [low, high] = [Math.min(...places), Math.max(...places)]
  const length = Math.max(SMALLEST_SIDE, high - low) + 2 * MARGIN
  return [(low + high - length) / 2, length]
}

function seededRandom(content: string): (index: number) => number {
  let seed = 0
  for (let at = 0; at < content.length; at++) seed = (Math.imul(seed, 31) + content.charCodeAt(at)) | 0
  return index => {
    const mixed = Math.imul(seed ^ Math.imul(index + 1, 0x9e3779b9), 0x85ebca6b)
    return (Math.imul(mixed ^ (mixed >>> 15), 0xc2b2ae35) >>> 0) / 2 ** 32
  }
}
