/**
 * The ground below everything. Its patches and trails follow the world's coordinates, so pictures join without a seam.
 */
import { hashOf } from '../../../../lib/world/scene/random'
import { HEIGHT, type Point, WIDTH } from '../../../../lib/world/scene/village'
import { type Brush, SCALE } from './brush'
import { chanceOf } from './nature'

/** From the lowest to the highest ground. */
const GREENS = ['#7fb463', '#89bc67', '#93c46c', '#9fcc72', '#add47a']
/** In pixels of the bitmap. */
const CELL = 2
const PATCH = 56

/** `corner` is the bitmap's origin, in pixels of the bitmap. */
export function drawGrass(
  { box }: Brush,
  width: number,
  height: number,
  corner: Point = { x: 0, y: 0 },
): void {
  const heightAt = createRelief()
  const greenAt = (x: number, y: number) => {
    const [across, down] = [(corner.x + x) / PATCH, (corner.y + y) / (0.7 * PATCH)]
    // Every other cell leans towards the next shade, which dithers the borders.
    const lean = ((x + y) / CELL) % 2 ? 0.015 : -0.015
    const level = 0.72 * heightAt(across, down) + 0.28 * heightAt(3 * across, 3 * down) + lean
    return GREENS[Math.floor(level * GREENS.length)] ?? GREENS[2]!
  }
  for (let y = 0; y < height; y += CELL)
    for (let x = 0, from = 0, green = greenAt(0, y); x < width; x += CELL) {
      const next = x + CELL < width ? greenAt(x + CELL, y) : ''
      if (next === green) continue
      box(green, from, y, x + CELL - from, CELL)
      from = x + CELL
      green = next
    }
  const below = chanceOf('blades', corner.x, corner.y)
  for (let left = (width * height) / 220; left > 0; left--) {
    const [x, y, colour] = [below(width - 3), below(height - 2), below(3) ? '#74a85a' : '#b9de8a']
    box(colour, x, y, 1, 2)
    box(colour, x + 2, y, 1, 2)
  }
}

/** The village's roads go on as trails. Each bends into the middle of a line of chunks, where nothing grows. */
export function drawTrails({ box }: Brush, size: number, corner: Point): void {
  const trails = [
    { isUpright: true, from: 768 / SCALE, to: 896 / SCALE, village: HEIGHT / SCALE },
    { isUpright: false, from: 745 / SCALE, to: 640 / SCALE, village: WIDTH / SCALE },
  ]
  for (const { isUpright, from, to, village } of trails) {
    const [start, side] = isUpright ? [corner.y, corner.x] : [corner.x, corner.y]
    for (let step = 0; step < size; step++) {
      const along = start + step
      const away = Math.min(Math.max(-along, along - village, 0) / 90, 1)
      const bend = away * away * (3 - 2 * away)
      const middle = from + bend * (to - from + 8 * Math.sin(along / 31) + 3 * Math.sin(along / 13)) - side
      const half = 20 - 11 * bend
      const lot = hashOf('trail', along)
      const strip = (colour: string, offset: number, length: number) =>
        isUpright
          ? box(colour, middle + offset, step, Math.round(length), 1)
          : box(colour, step, middle + offset, 1, Math.round(length))
      strip('#b3c184', -half - 1 - (lot % 2), 2 * half + 2 + (lot % 3))
      strip('#cdc1a6', -half, 2 * half)
      if (lot % 5 < 2) strip(lot % 2 ? '#bdaf92' : '#dcd3bc', ((lot >>> 8) % (2 * half - 2)) - half, 2)
    }
  }
}

/** Smooth random values between 0 and 1, which change about once per whole step. */
function createRelief() {
  const corners = new Map<number, number>()
  function cornerAt(x: number, y: number): number {
    const key = x * 65_536 + y
    if (!corners.has(key)) corners.set(key, hashOf('relief', x, y) / 2 ** 32)
    return corners.get(key)!
  }
  const blend = (from: number, to: number, part: number) => from + (to - from) * part * part * (3 - 2 * part)
  return (x: number, y: number) => {
    const [left, top] = [Math.floor(x), Math.floor(y)]
    const along = (row: number) => blend(cornerAt(left, row), cornerAt(left + 1, row), x - left)
    return blend(along(top), along(top + 1), y - top)
  }
}
