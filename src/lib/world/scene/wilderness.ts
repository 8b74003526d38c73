/** The endless land around a village, made from a seed one square chunk at a time. */
import { createDraws, hashOf } from './random'
import { HEIGHT, type Point, WIDTH } from './village'

export const CHUNK = 256

const LANDMARKS = ['campfire', 'well', 'signpost', 'stones', 'flowers', 'lookout', 'ruins'] as const

export interface WildProp extends Point {
  kind: 'tree' | 'rock' | 'bush' | 'flower'
  variant: number
}

/** `x` and `y` count chunks; a prop's are units inside its chunk. */
export interface WildChunk extends Point {
  biome: 'lake' | 'forest' | 'meadow'
  props: WildProp[]
  seed: string
}

export interface Landmark extends Point {
  kind: (typeof LANDMARKS)[number] | 'pier'
}

export const chunkName = ({ x, y }: Point): string => `${x},${y}`

export const chunkAt = (seed: string, { x, y }: Point): WildChunk =>
  generateWildChunk(seed, Math.floor(x / CHUNK), Math.floor(y / CHUNK))

export function generateWildChunk(seed: string, cx: number, cy: number): WildChunk {
  const draw = createDraws(hashOf(seed, cx, cy))
  const lot = draw() % 10
  const biome = lot < 3 ? 'lake' : lot < 6 ? 'forest' : 'meadow'
  const props: WildProp[] = []
  for (let attempt = 0; attempt < 24; attempt++) {
    const x = 14 + (draw() % 228)
    const y = 14 + (draw() % 228)
    const variant = draw() % 4
    const isOnTrail = Math.abs(x - 128) < 45 || Math.abs(y - 128) < 45 || Math.abs(y - 32) < 22
    if (isOnTrail || (biome === 'lake' && x > 160 && y > 160)) continue
    props.push({ kind: kindOf(attempt, biome), x, y, variant })
  }
  return { x: cx, y: cy, biome, props, seed }
}

/** One chunk in three has a landmark, but none that the village covers. */
export function landmarkOf({ x, y, biome, seed }: WildChunk): Landmark | undefined {
  const lot = hashOf(seed, 'landmark', x, y)
  if (lot % 3 !== 0 || (x >= 0 && y >= 0 && x < WIDTH / CHUNK && y < HEIGHT / CHUNK)) return undefined
  if (biome === 'lake') return { kind: 'pier', x: x * CHUNK + 176, y: y * CHUNK + 208 }
  return { kind: LANDMARKS[(lot >>> 8) % LANDMARKS.length]!, x: x * CHUNK + 128, y: y * CHUNK + 128 }
}

export function isBlockedInWild(seed: string, point: Point): boolean {
  const { x, y, props } = chunkAt(seed, point)
  return props.some(
    prop =>
      prop.kind !== 'flower' && Math.hypot(x * CHUNK + prop.x - point.x, y * CHUNK + prop.y - point.y) < 12,
  )
}

function kindOf(attempt: number, biome: WildChunk['biome']): WildProp['kind'] {
  if (biome === 'forest' && attempt % 3 !== 0) return 'tree'
  if (attempt % 8 === 0) return 'rock'
  return attempt % 5 === 0 ? 'bush' : 'flower'
}
