/** The parts of a village that never change. */
import { type BorderTree, placeBorderTrees, scanPictureExits } from '../../../../lib/world/scene/border'
import {
  type Area,
  FEATURE_SPOTS,
  GARDEN,
  HEIGHT,
  isInVillage,
  isOnWalkAreas,
  type Point,
  SQUARE,
  STREETS,
  TEAMMATE_SPOTS,
  WIDTH,
  WORK_BOARD,
} from '../../../../lib/world/scene/village'
import { type Bitmap, type Brush, paint, SCALE } from './brush'
import { drawCottage, drawFence, drawLamp, drawWorkBoard } from './buildings'
import { drawGrass } from './ground'
import { chanceOf, drawLandmark, drawPond, drawProp, drawTree, drawTuft } from './nature'

/** In pixels of the bitmap: x, y, radius and crown. */
// biome-ignore format: a table
const TREES = [
  [60, 90, 20, 0], [120, 62, 16, 2], [190, 66, 18, 4], [270, 58, 15, 1], [335, 62, 14, 3], [435, 60, 16, 2], [500, 64, 18, 0],
  [580, 58, 15, 4], [690, 92, 20, 1], [52, 200, 18, 3], [68, 272, 16, 0], [160, 330, 15, 4], [262, 222, 11, 2], [606, 322, 14, 3],
  [712, 220, 18, 2], [704, 316, 16, 4], [70, 474, 18, 1], [170, 552, 16, 4], [290, 560, 17, 3], [620, 556, 16, 4],
] as const

// biome-ignore format: a table
const LAMPS = [[356, 146], [412, 146], [190, 146], [578, 146], [276, 346], [492, 346], [136, 346], [630, 346], [284, 218], [412, 420]] as const

export const POND: Point = { x: 196, y: 236 }
/** Smoke rises from two cottages in three. */
export const CHIMNEYS: readonly Point[] = TEAMMATE_SPOTS.filter((_, at) => at % 3 !== 1).map(({ x, y }) => ({
  x: x / SCALE + 17,
  y: y / SCALE - 71,
}))

const pictures = new Map<boolean, Bitmap>()
let belt: BorderTree[] | undefined

/** Painted once for all visits: it would make a press on "World" feel slow. */
export function villagePicture(isDusk: boolean): Bitmap {
  if (!pictures.has(isDusk)) pictures.set(isDusk, paintVillage(isDusk))
  return pictures.get(isDusk)!
}

export const borderTrees = (): readonly BorderTree[] => (belt ??= findBorderTrees())

function paintVillage(isDusk: boolean): Bitmap {
  return paint(WIDTH / SCALE, HEIGHT / SCALE, isDusk, brush => {
    drawGround(brush)
    for (const street of [...STREETS, SQUARE]) drawVerge(brush, street)
    const below = chanceOf('meadow')
    for (let left = 640; left > 0; left--) {
      const [x, y] = [below(WIDTH), below(HEIGHT)]
      if ([-12, 12].some(margin => isOnWalkAreas({ x: x + margin, y: y + margin }))) continue
      if (left % 3 === 1) drawTuft(brush, x / SCALE, y / SCALE)
      else drawProp(brush, { kind: left % 14 ? 'flower' : 'bush', variant: below(4) }, x / SCALE, y / SCALE)
    }
    drawPond(brush, POND.x, POND.y, 46, 27)
    drawLandmark(brush, 'pier', 230, 236)
    drawLandmark(brush, 'well', 322, 206)
    for (const [x, y, radius, crown] of TREES) drawTree(brush, x, y, radius, crown)
    for (const [at, { x, y }] of TEAMMATE_SPOTS.entries()) {
      drawFence(brush, x / SCALE - 40, y / SCALE - 14, 78)
      drawCottage(brush, x / SCALE, y / SCALE - 10, at)
    }
    drawFence(brush, GARDEN.left / SCALE, GARDEN.bottom / SCALE + 6, (GARDEN.right - GARDEN.left) / SCALE - 4)
    drawWorkBoard(brush, WORK_BOARD.x / SCALE, WORK_BOARD.y / SCALE)
    for (const [x, y] of LAMPS) drawLamp(brush, x, y)
  })
}

/** Searches the daytime picture for roads, so that the belt of trees opens wherever one is painted. */
function findBorderTrees(): BorderTree[] {
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true })!
  context.imageSmoothingEnabled = false
  context.drawImage(paint(WIDTH / SCALE, HEIGHT / SCALE, false, drawGround), 0, 0, WIDTH, HEIGHT)
  return placeBorderTrees(scanPictureExits(context.getImageData(0, 0, WIDTH, HEIGHT)))
}

function drawGround(brush: Brush): void {
  const { box } = brush
  const below = chanceOf('paving')
  const fill = (colour: string, { left, top, right, bottom }: Area, rim = 0) =>
    box(
      colour,
      left / SCALE - rim,
      top / SCALE - rim,
      (right - left) / SCALE + 2 * rim,
      (bottom - top) / SCALE + 2 * rim,
    )
  function pave(
    { left, top, right, bottom }: Area,
    width: number,
    height: number,
    colours: string[],
    gaps: number,
  ): void {
    for (let y = top / SCALE + 1, row = 0; y + height <= bottom / SCALE; y += height, row++)
      for (let x = left / SCALE + 1 - ((row % 2) * width) / 2; x < right / SCALE - 1; x += width) {
        const [from, to] = [Math.max(x, left / SCALE + 1), Math.min(x + width, right / SCALE) - 1]
        if (below(10) >= gaps) box(colours[below(colours.length)]!, from, y, to - from, height - 1)
      }
  }

  drawGrass(brush, WIDTH / SCALE, HEIGHT / SCALE)
  fill('#7fa85e', GARDEN, 1)
  // Mowing stripes, and a plot of soil for each possible bed.
  for (let left = GARDEN.left, stripe = 0; left < GARDEN.right; left += 30, stripe++)
    fill(stripe % 2 ? '#a9d07c' : '#b3d684', { ...GARDEN, left, right: Math.min(left + 30, GARDEN.right) })
  for (const { x, y } of FEATURE_SPOTS) {
    box('#b39468', x / SCALE - 14, y / SCALE - 8, 28, 13)
    for (const furrow of [-6, -2, 2]) box('#9a7a52', x / SCALE - 12, y / SCALE + furrow, 24, 1)
  }
  for (const street of [...STREETS, SQUARE]) fill('#7fa85e', street, 1)
  for (const street of STREETS) fill('#cdc1a6', street)
  for (const street of STREETS) pave(street, 6, 4, ['#d1c8b1', '#c3b69b', '#c8bca1'], 5)
  fill('#c4b79f', SQUARE)
  pave(SQUARE, 10, 6, ['#e2d8c2', '#dbd0b8', '#e6ddc9'], 0)
  const [x, y] = [(SQUARE.left + SQUARE.right) / 2 / SCALE, (SQUARE.top + SQUARE.bottom) / 2 / SCALE]
  drawSunMosaic(brush, x, y + 6)
}

/** Grass grows over the edges of a street, except where another street joins or the village ends. */
function drawVerge(brush: Brush, { left, top, right, bottom }: Area): void {
  const below = chanceOf('verge', left, top)
  const grow = (x: number, y: number, away: Point) => {
    const beyond = { x: x + 9 * away.x, y: y + 9 * away.y }
    if (isOnWalkAreas(beyond) || !isInVillage(beyond)) return
    // Starts on the dark line around the grass.
    const [width, height] = away.x ? [2 + below(3), 2 + below(5)] : [2 + below(6), 2 + below(3)]
    const [fromX, fromY] = [away.x > 0 ? 1 - width : away.x, away.y > 0 ? 1 - height : away.y]
    brush.box('#8abb66', x / SCALE + fromX, y / SCALE + fromY, width, height)
    if (below(4) === 0) drawTuft(brush, x / SCALE + 3 * away.x, y / SCALE + 3 * away.y + 1)
  }
  for (let x = left + 8; x < right; x += 6 + 2 * below(10)) {
    grow(x, top, { x: 0, y: -1 })
    grow(x, bottom, { x: 0, y: 1 })
  }
  for (let y = top + 8; y < bottom; y += 6 + 2 * below(10)) {
    grow(left, y, { x: -1, y: 0 })
    grow(right, y, { x: 1, y: 0 })
  }
}

function drawSunMosaic({ oval }: Brush, x: number, y: number): void {
  oval('#c4b79f', x, y, 25, 18)
  oval('#8fb5b8', x, y, 23, 16)
  oval('#f3ecda', x, y, 20, 14)
  for (let ray = 0; ray < 12; ray++) {
    const [across, down] = [Math.cos((ray * Math.PI) / 6), 0.7 * Math.sin((ray * Math.PI) / 6)]
    for (const reach of ray % 2 ? [12] : [12, 14, 16])
      oval(ray % 2 ? '#e5b95c' : '#d9906a', x + across * reach, y + down * reach, 1.5, 1)
  }
  oval('#d9906a', x, y, 9, 6)
  oval('#efc768', x, y, 8, 5)
}
