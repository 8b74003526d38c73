/** Buildings and other man-made things. Each is drawn around the point at which its front touches the ground. */
import type { Brush } from './brush'
import { DARK_WOOD, PETALS, SHADOW, WOOD } from './nature'

/** The colours of tiles, joints and ridge. */
const ROOFS = [
  ['#c9644a', '#a84d3c', '#e08a68'],
  ['#5b84ad', '#476b92', '#83a9cc'],
  ['#d9ab55', '#b98a3e', '#efcc7e'],
  ['#5f9a8c', '#497d73', '#86bcac'],
  ['#9a6fa3', '#7d5788', '#bb94c1'],
] as const

export function drawCottage(brush: Brush, x: number, y: number, variant: number): void {
  const { box } = brush
  box(SHADOW, x - 25, y - 2, 56, 5)
  box('#f6ead0', x - 26, y - 27, 52, 27)
  box('#a9aaa6', x - 26, y - 4, 52, 4)
  for (const beam of [-26, -9, 7, 24]) box(WOOD, x + beam, y - 27, 2, 23)
  box('#a5705a', x + 13, y - 58, 7, 12)
  box('#7f5444', x + 12, y - 59, 9, 2)
  drawRoof(brush, x, y - 26, 31, 25, variant)
  drawDoor(brush, x, y, 5, 17)
  for (const side of [-17, 16]) {
    drawWindow(brush, x + side, y - 20, 9)
    box(DARK_WOOD, x + side - 5, y - 10, 11, 2)
    for (const bloom of [-4, -1, 2]) box(PETALS[(variant + bloom + 4) % 4]!, x + side + bloom, y - 12, 2, 2)
  }
}

/** `wave` lifts the loose end of the flag. */
export function drawHall(
  brush: Brush,
  x: number,
  y: number,
  variant: number,
  flag: string,
  wave: number,
): void {
  const { box, light } = brush
  box(SHADOW, x - 31, y - 2, 67, 5)
  box('#ddd6c6', x - 32, y - 32, 64, 32)
  for (const pillar of [-32, -12, 8, 28]) box('#f7f2e4', x + pillar, y - 32, 4, 30)
  box('#a9aaa6', x - 34, y - 3, 68, 3)
  drawRoof(brush, x, y - 31, 36, 18, variant)
  drawDoor(brush, x, y - 3, 6, 20)
  for (const side of [-20, 19]) drawWindow(brush, x + side, y - 25, 15)
  box(DARK_WOOD, x, y - 62, 1, 14)
  light(flag, x + 1, y - 62, 5, 6)
  light(flag, x + 6, y - 61 - wave, 5, 6)
}

/** A village on the map. */
export function drawHamlet(brush: Brush, x: number, y: number, variant: number): void {
  brush.oval('#e3d7a3', x, y, 15, 5)
  brush.box('#f6ead0', x - 9, y - 10, 18, 10)
  drawRoof(brush, x, y - 9, 11, 9, variant)
  drawDoor(brush, x - 4, y, 2, 6)
  drawWindow(brush, x + 3, y - 7, 5)
}

export function drawWorkBoard({ box }: Brush, x: number, y: number): void {
  box(SHADOW, x - 20, y + 8, 44, 3)
  for (const post of [-19, 16]) box(DARK_WOOD, x + post, y - 18, 3, 28)
  box(WOOD, x - 21, y - 18, 42, 22)
  box('#d9b47c', x - 19, y - 16, 38, 18)
  box(ROOFS[0][0], x - 23, y - 21, 46, 4)
  for (const [at, colour] of PETALS.entries()) {
    box(colour, x - 17 + 9 * at, y - 14 + 3 * (at % 2), 7, 10)
    box('#6b452c88', x - 16 + 9 * at, y - 11 + 3 * (at % 2), 5, 1)
  }
}

export function drawBench({ box }: Brush, x: number, y: number): void {
  box(SHADOW, x - 13, y + 6, 29, 3)
  for (const leg of [-12, 10]) box(DARK_WOOD, x + leg, y, 2, 8)
  box('#c69a62', x - 14, y - 5, 28, 6)
  box(WOOD, x - 14, y + 1, 28, 2)
  box('#fff6e0', x - 9, y - 4, 8, 4)
  box('#5b84ad', x + 6, y - 7, 3, 4)
}

/** The plants grow with each stage that has a file. */
export function drawFeatureBed({ box, oval }: Brush, x: number, y: number, stages: number): void {
  box(SHADOW, x - 14, y + 4, 31, 3)
  box(WOOD, x - 15, y - 9, 30, 14)
  box('#5d4030', x - 13, y - 7, 26, 9)
  for (const plant of [-8, 0, 8]) {
    box('#69a95e', x + plant, y - 2 - 4 * stages, 1, 4 * stages)
    oval('#7fc46a', x + plant, y - 2 - 3 * stages, 2 + stages / 2, 1 + stages / 2)
    if (stages > 1) oval(PETALS[stages - 1]!, x + plant, y - 3 - 4 * stages, stages, stages)
  }
}

export function drawTaskSign({ box }: Brush, x: number, y: number): void {
  box(SHADOW, x - 6, y + 3, 14, 2)
  box(DARK_WOOD, x - 1, y - 4, 3, 8)
  box(WOOD, x - 27, y - 15, 54, 14)
}

export function drawLamp({ box, light, glow, isDusk }: Brush, x: number, y: number): void {
  glow(x, y - 6, 38)
  box(SHADOW, x - 2, y - 1, 7, 2)
  box('#45464f', x - 1, y - 22, 2, 22)
  box('#45464f', x - 3, y - 29, 6, 8)
  light(isDusk ? '#ffe19a' : '#f4ecd0', x - 2, y - 27, 4, 5)
}

export function drawFence({ box }: Brush, x: number, y: number, length: number): void {
  box('#d8c9a8', x, y - 5, length, 2)
  for (let post = 0; post <= length; post += 6) box('#f6ead0', x + post, y - 8, 2, 8)
}

function drawRoof(
  { box }: Brush,
  x: number,
  eaves: number,
  half: number,
  height: number,
  variant: number,
): void {
  const [tiles, joints, ridge] = ROOFS[variant % ROOFS.length]!
  box('#3a2a2230', x - half + 5, eaves, 2 * half - 10, 3)
  for (let row = 0; row < height; row++) {
    const reach = half - Math.floor(row / 3)
    const colour = row >= height - 2 ? ridge : row % 4 ? tiles : joints
    box(colour, x - reach, eaves - 1 - row, 2 * reach, 1)
    if (row % 4 === 1 && colour === tiles)
      for (let joint = 2 + (row % 8) / 2; joint < 2 * reach; joint += 6)
        box(joints, x - reach + joint, eaves - 2 - row, 1, 2)
  }
}

function drawDoor({ box }: Brush, x: number, y: number, half: number, height: number): void {
  box(DARK_WOOD, x - half, y - height, 2 * half, height)
  box(WOOD, x - half + 1, y - height + 1, 2 * half - 2, height - 1)
  box('#f6c945', x + half - 3, y - height / 2, 1, 2)
}

function drawWindow({ box, light, glow, isDusk }: Brush, x: number, y: number, height: number): void {
  glow(x, y + height / 2, 14)
  box(DARK_WOOD, x - 4, y, 9, height)
  light(isDusk ? '#ffd680' : '#b7e2ee', x - 3, y + 1, 7, height - 2)
  box(DARK_WOOD, x, y, 1, height)
  box(DARK_WOOD, x - 4, y + height / 2 - 1, 9, 1)
}
