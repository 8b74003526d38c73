import { distance, type Point } from '../../../../lib/world/scene/village'
import { MAP } from '../../../../lib/world/view/villageRings'
import { type Bitmap, type Brush, paint, SCALE } from './brush'
import { drawHamlet } from './buildings'
import { drawGrass } from './ground'
import { chanceOf, drawTree } from './nature'

const [WIDTH, HEIGHT] = [MAP.width / SCALE, MAP.height / SCALE]
const MIDDLE = { x: WIDTH / 2, y: HEIGHT / 2 }

/** x, y and height, from the back to the front. */
// biome-ignore format: a table
const PEAKS = [[62, 24, 20], [26, 30, 26], [96, 22, 14], [4, 44, 20], [48, 42, 17], [420, 26, 22], [388, 20, 14], [446, 40, 20]] as const

/** The sea's edge. It stays in the corner, which no ring of villages reaches. */
const coastAt = (x: number) => HEIGHT + 14 - 84 * (x / WIDTH) ** 7 + 3 * Math.sin(x / 7)

/** The land from above: a house for each village, and a trail from each to the middle. */
export function paintMap(villages: readonly (Point & { roof: number })[], isDusk: boolean): Bitmap {
  const places = villages.map(({ x, y, roof }) => ({
    x: Math.round(x / SCALE),
    y: Math.round(y / SCALE),
    roof,
  }))
  const isClear = (point: Point) => places.every(place => distance(place, point) > 32)
  return paint(WIDTH, HEIGHT, isDusk, brush => {
    drawGrass(brush, WIDTH, HEIGHT)
    drawSea(brush)
    for (const place of places)
      for (let part = 0; part < 1; part += 5 / Math.max(distance(place, MIDDLE), 5))
        brush.box(
          '#efe3b0',
          place.x + (MIDDLE.x - place.x) * part,
          place.y + (MIDDLE.y - place.y) * part,
          2,
          2,
        )
    for (const [x, y, height] of PEAKS) if (isClear({ x, y })) drawPeak(brush, x, y, height)
    const below = chanceOf('woods')
    for (let y = 6; y < HEIGHT + 8; y += 0.3) {
      const tree = { x: below(WIDTH), y: Math.round(y) }
      const isWood = Math.sin(tree.x / 29 + 1) + Math.sin(y / 21 + tree.x / 70) > 0.55 || below(16) === 0
      const isLowland = y < coastAt(tree.x) - 8 && PEAKS.every(([x, y]) => distance({ x, y }, tree) > 26)
      if (isWood && isLowland && distance(tree, MIDDLE) > 70 && isClear(tree))
        drawTree(brush, tree.x, tree.y, 6 + below(3), below(14) ? below(3) : 3 + below(2))
    }
    for (const { x, y, roof } of places) drawHamlet(brush, x, y, roof)
  })
}

function drawSea({ box }: Brush): void {
  const below = chanceOf('waves')
  for (let x = 0; x < WIDTH; x++)
    for (const [colour, depth] of [
      ['#e3d7a3', -5],
      ['#d9f0f4', 0],
      ['#6db6d6', 1],
      ['#5ba5c9', 14],
    ] as const)
      box(colour, x, coastAt(x) + depth, 1, HEIGHT)
  for (let x = 0; x < WIDTH; x += 4) box('#b7e2ee', x, coastAt(x) + 8 + below(56), 4, 1)
}

function drawPeak({ box }: Brush, x: number, foot: number, height: number): void {
  for (let row = 0; row < height; row++) {
    const half = Math.round(1 + 1.25 * row)
    const isSnow = row < height / 3
    const y = foot - height + row
    box(isSnow ? '#fbfaf4' : '#b4b3aa', x - half, y, 2 * half, 1)
    const ridge = Math.round(row / 5) + (row % 4 < 2 ? 1 : 0)
    box(isSnow ? '#d5dde6' : '#8b8f92', x + ridge, y, half - ridge, 1)
  }
}
