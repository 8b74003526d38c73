/** A figure is a sheet of four by four frames: a row for each direction, with the steps of a walk. */
import type { Point } from '../../../../lib/world/scene/village'
import { type Bitmap, type Brush, paint, SCALE } from './brush'
import { chanceOf, SHADOW } from './nature'

/** In pixels of the sheet. */
export const FRAME = { width: 24, height: 40, feet: 37 }
export const FACINGS = ['down', 'left', 'right', 'up'] as const
export const STANDING = 1
/** The key of the person's own figure. No slug looks like this. */
export const AVATAR = '@person'

export type Facing = (typeof FACINGS)[number]

const SKINS = ['#f8d5b4', '#eab98f', '#c98f62', '#9a6643', '#74492f']
const HAIRS = ['#3a2a26', '#6b452c', '#b5602f', '#e3b95a', '#2b2f45', '#c9c6cf']
const SHIRTS = ['#d9604c', '#4f86c6', '#3f9d84', '#9469b8', '#e58a3a', '#d8719b', '#5d6fb5']
const INK = '#2b2430'

/** The same slug always looks the same. Figures aren't darkened at dusk, so that they are easy to find. */
export function paintFigure(slug: string): Bitmap {
  const below = chanceOf('figure', slug)
  const pick = (colours: string[]) => colours[below(colours.length)]!
  const look = {
    skin: pick(SKINS),
    hair: pick(HAIRS),
    shirt: pick(SHIRTS),
    haircut: below(3),
    hasHat: slug === AVATAR,
  }
  if (look.hasHat) look.shirt = '#f4efe2'
  return paint(4 * FRAME.width, 4 * FRAME.height, false, brush => {
    for (const [row, facing] of FACINGS.entries())
      for (const [column, stride] of [-1, 0, 1, 0].entries())
        drawFrame(brush, column * FRAME.width + 12, row * FRAME.height + FRAME.feet, facing, stride, look)
  })
}

/** A speech bubble over a teammate who is about to answer. */
export function drawSpeech({ light }: Brush, feet: Point, clock: number): void {
  const [x, y] = [feet.x / SCALE, feet.y / SCALE - 60]
  light(INK, x - 10, y - 1, 20, 11)
  light(INK, x - 9, y - 2, 18, 13)
  light(INK, x - 2, y + 11, 4, 1)
  light('#fffaf0', x - 9, y - 1, 18, 11)
  light('#fffaf0', x - 1, y + 10, 2, 1)
  for (let dot = 0; dot < 3; dot++)
    light('#d9604c', x - 6 + 5 * dot, y + 4 - (Math.floor(4 * clock) % 4 === dot + 1 ? 1 : 0), 2, 2)
}

type Look = Record<'skin' | 'hair' | 'shirt', string> & { haircut: number; hasHat: boolean }

function drawFrame(brush: Brush, x: number, feet: number, facing: Facing, stride: number, look: Look): void {
  const { skin, hair, shirt, haircut, hasHat } = look
  const isSideways = facing === 'left' || facing === 'right'
  /** Drawn looking right, and mirrored for the left. `up` counts from the ground. */
  const box = (colour: string, dx: number, up: number, width: number, height: number) =>
    brush.box(colour, facing === 'left' ? x - dx - width : x + dx, feet - up, width, height)

  brush.oval(SHADOW, x, feet, 8, 2)
  for (const side of [-1, 1]) {
    const dx = isSideways ? -2 + 2 * side * stride : side * 2.5 - 1.5
    const lift = !isSideways && side === stride ? 2 : 0
    box('#454a66', dx, 9, 3, 7 - lift)
    box(INK, dx, 2 + lift, isSideways ? 4 : 3, 2)
  }
  if (haircut === 1) box(hair, -7, 27, isSideways ? 7 : 14, 12)
  box(shirt, isSideways ? -4 : -5, 18, isSideways ? 8 : 10, 10)
  box('#2b243040', isSideways ? -4 : -5, 9, isSideways ? 8 : 10, 1)
  for (const side of isSideways ? [0] : [-1, 1]) {
    const [dx, up] = isSideways ? [-1 - 2 * stride, 17] : [side * 6 - 1, 17 + side * stride]
    box(shirt, dx, up, 2, 5)
    box('#2b243030', dx, up, 2, 5)
    box(skin, dx, up - 5, 2, 2)
  }

  box(skin, -6, 29, 12, 10)
  box(skin, -5, 19, 10, 1)
  box(hair, -6, 32, 12, 2)
  box(hair, -7, 30, 14, facing === 'up' ? 10 : 3)
  box(hair, -7, 27, isSideways ? 5 : 2, isSideways ? 6 : 3)
  box('#ffffff30', -4, 31, 5, 1)
  if (haircut === 2) box(hair, -3, 35, 5, 3)
  if (facing === 'down') box(hair, 5, 27, 2, 3)
  if (facing !== 'up')
    for (const eye of isSideways ? [3] : [-3, 2]) {
      box(INK, eye, 25, 1, 2)
      box('#e8707060', eye > 0 && !isSideways ? eye + 1 : eye - 2, 22, 2, 1)
    }
  if (hasHat) {
    box('#d9604c', -5, 18, 10, 2)
    box('#efcc7e', -5, 35, 10, 5)
    box('#d9604c', -5, 31, 10, 1)
    box('#e0b560', -10, 30, 20, 2)
  }
}
