import { createDraws, hashOf } from '../../../../lib/world/scene/random'
import type { Landmark, WildProp } from '../../../../lib/world/scene/wilderness'
import type { Brush } from './brush'

export const SHADOW = '#24402a38'
export const WOOD = '#9a6a42'
export const DARK_WOOD = '#6b452c'
export const PETALS = ['#fff6e0', '#f6c945', '#ee8fa6', '#b9a2ee'] as const
const STONE = '#a9aaa6'
const PALE_STONE = '#cfd0c8'
const WATER = '#6db6d6'

/** The shade, body and light of a tree's crown. */
const CROWNS = [
  ['#35704a', '#478a52', '#69a95e'],
  ['#2e6650', '#3c7f5a', '#5a9e6a'],
  ['#4c7c3e', '#689a46', '#90b95a'],
  ['#b5683a', '#d58a45', '#edb35e'],
  ['#c9799a', '#e89db6', '#f9c9d6'],
] as const

/** Returns random whole numbers below a limit. */
export function chanceOf(...seed: (string | number)[]): (limit: number) => number {
  const draw = createDraws(hashOf(...seed))
  return limit => (draw() >>> 8) % limit
}

export function drawTuft({ box }: Brush, x: number, y: number): void {
  box('#5f9a52', x - 2, y - 3, 1, 3)
  box('#6ca759', x, y - 5, 1, 6)
  box('#5f9a52', x + 2, y - 4, 1, 4)
  box('#c4e294', x, y - 5)
}

export function drawTree({ box, oval }: Brush, x: number, y: number, radius: number, variant: number): void {
  const [shade, body, light] = CROWNS[variant]!
  const middle = y - radius * 1.15
  oval(SHADOW, x + 2, y, radius * 0.85, radius * 0.28)
  box(DARK_WOOD, x - 2, y - radius, 5, Math.round(radius) + 1)
  box(WOOD, x - 2, y - radius, 2, Math.round(radius))
  oval(shade, x, middle, radius, radius * 0.72)
  oval(shade, x, middle - radius * 0.4, radius * 0.72, radius * 0.6)
  oval(body, x - radius * 0.12, middle - radius * 0.15, radius * 0.82, radius * 0.55)
  oval(body, x - radius * 0.06, middle - radius * 0.48, radius * 0.6, radius * 0.46)
  const below = chanceOf('leaves', radius, variant)
  for (let left = radius; left > 0; left--) {
    const [across, down] = [below(100) / 100, below(100) / 100]
    box(
      down < 0.6 ? light : shade,
      x + radius * (across * 1.05 - 0.65),
      middle + radius * (down * 1.1 - 0.75),
      3,
      1,
    )
  }
}

export function drawPond({ box, oval }: Brush, x: number, y: number, across: number, down: number): void {
  const below = chanceOf('ripples', across, down)
  const bay = below(2) ? 0.4 : -0.4
  for (const [colour, rim, sunk] of [
    ['#e3d7a3', 3, 0],
    ['#4f97bd', 0, 0],
    [WATER, -1, 1],
  ] as const) {
    oval(colour, x - across * bay * 0.4, y + sunk - down * 0.2, across * 0.84 + rim, down * 0.8 + rim)
    oval(colour, x + across * bay, y + sunk + down * 0.4, across * 0.6 + rim, down * 0.6 + rim)
  }
  oval('#62abce', x, y, across * 0.5, down * 0.4)
  for (let left = across / 3; left > 0; left--)
    box('#b7e2ee', x - across * 0.6 + below(across), y - down / 2 + below(down), 3 + below(4), 1)
  oval('#4f9a58', x + across * bay, y + down * 0.6, 3, 2)
  box(PETALS[2], x + across * bay, y + down * 0.6 - 2, 2, 2)
  for (let reed = 0; reed < 5; reed++) {
    const [dx, dy, tall] = [-across * 0.75 + 2 * reed, -down * 0.5 - reed + below(3), 6 + below(4)]
    box('#4c7c3e', x + dx, y + dy - tall, 1, tall)
    if (reed % 2 === 0) box(DARK_WOOD, x + dx, y + dy - tall, 1, 3)
  }
}

/** `heading` 1 looks to the right, -1 to the left. */
export function drawDuck(brush: Brush, x: number, y: number, heading: 1 | -1): void {
  const box = (colour: string, dx: number, dy: number, width: number, height: number) =>
    brush.box(colour, Math.round(x) + (heading > 0 ? dx : -dx - width), y + dy, width, height)
  box('#b7e2ee', -5, 1, 11, 1)
  box('#fffaf0', -4, -2, 7, 3)
  box('#fffaf0', -5, -3, 2, 2)
  box('#fffaf0', 1, -5, 3, 3)
  box('#e58a3a', 4, -4, 2, 1)
}

export function drawProp(
  brush: Brush,
  { kind, variant }: Pick<WildProp, 'kind' | 'variant'>,
  x: number,
  y: number,
): void {
  const { box, oval } = brush
  if (kind === 'tree') drawTree(brush, x, y, 9 + variant, variant % 3)
  else if (kind === 'flower') {
    box('#54904c', x, y - 2, 1, 3)
    box(PETALS[variant]!, x - 1, y - 4, 3, 1)
    box(PETALS[variant]!, x, y - 5, 1, 3)
  } else {
    const [shade, body, light] = kind === 'rock' ? ['#83878a', STONE, PALE_STONE] : CROWNS[variant % 3]!
    oval(SHADOW, x + 1, y, 6, 2)
    oval(shade, x, y - 3, 6, 4)
    oval(body, x - 1, y - 4, 4, 3)
    box(light, x - 3, y - 6, 3, 1)
  }
}

export function drawLandmark(brush: Brush, kind: Landmark['kind'], x: number, y: number): void {
  const box: Brush['box'] = (colour, dx, dy, ...size) => brush.box(colour, x + dx, y + dy, ...size)
  const figures: Record<Landmark['kind'], () => void> = {
    campfire() {
      brush.glow(x, y, 30)
      box(DARK_WOOD, -8, 2, 16, 3)
      box(WOOD, -5, 0, 10, 3)
      brush.oval('#f08a34', x, y - 4, 4, 6, brush.light)
      brush.oval('#ffe07a', x, y - 2, 2, 3, brush.light)
    },
    pier() {
      box(WOOD, -13, -6, 27, 12)
      for (let plank = 0; plank < 5; plank++) box(DARK_WOOD, -9 + 5 * plank, -6, 1, 12)
    },
    well() {
      brush.oval('#83878a', x, y + 1, 10, 5)
      brush.oval(PALE_STONE, x, y - 2, 10, 4)
      brush.oval(WATER, x, y - 2, 7, 2)
      for (const side of [-9, 7]) box(DARK_WOOD, side, -17, 2, 16)
      for (let row = 0; row < 6; row++)
        box(row % 2 ? '#b5533f' : '#c9644a', -7 - row, -22 + row, 14 + 2 * row, 1)
    },
    signpost() {
      box(DARK_WOOD, -1, -18, 2, 24)
      box('#d9b47c', -3, -17, 14, 4)
      box('#c69a62', -11, -11, 14, 4)
    },
    stones() {
      for (let stone = 0; stone < 7; stone++) {
        const [dx, dy] = [12 * Math.cos(stone * 0.9), 5 * Math.sin(stone * 0.9)]
        box(STONE, dx - 2, dy - 7, 4, 8)
        box(PALE_STONE, dx - 2, dy - 7, 2, 6)
      }
    },
    flowers() {
      const below = chanceOf('patch')
      for (let left = 30; left > 0; left--)
        drawProp(brush, { kind: 'flower', variant: left % 3 }, x - 16 + below(32), y - 8 + below(16))
    },
    lookout() {
      brush.oval('#5c9a52', x, y - 4, 16, 10)
      brush.oval('#7db862', x - 2, y - 7, 12, 6)
      box(WOOD, -4, -4, 8, 10)
      box('#3a2a22', -3, -3, 6, 9)
    },
    ruins() {
      box(STONE, -11, -14, 5, 19)
      box(PALE_STONE, -12, -16, 5, 3)
      box(STONE, 6, -6, 5, 11)
      box(PALE_STONE, -4, 2, 12, 4)
    },
  }
  box(SHADOW, -12, 5, 24, 3)
  figures[kind]()
}
