/** Moving things, painted over the still pictures in each frame. Everything is a function of the clock. */
import { hashOf } from '../../../../lib/world/scene/random'
import type { Point } from '../../../../lib/world/scene/village'
import { CHUNK } from '../../../../lib/world/scene/wilderness'
import type { Camera } from '../drawScene'
import { type Brush, paint, SCALE } from './brush'
import { drawDuck, PETALS } from './nature'
import { CHIMNEYS, POND } from './villagePicture'

const FIREFLIES_PER_CHUNK = 4
/** The clouds repeat after this many pixels. */
const SKY = { width: 1500, height: 900 }
const CLOUDS = [
  [120, 80],
  [640, 420],
  [1130, 660],
] as const

const wrap = (value: number, length: number) => ((value % length) + length) % length

/** Movement on the ground and over the roofs, drawn behind the figures. */
export function drawStirrings(brush: Brush, clock: number): void {
  for (const [at, chimney] of CHIMNEYS.entries()) drawSmoke(brush, chimney, clock + 2.3 * at)
  for (let glint = 0; glint < 9; glint++) {
    const lot = hashOf('glint', glint, Math.floor(clock / 2 + glint / 3))
    brush.box('#d4f1f7', POND.x - 30 + (lot % 56), POND.y - 15 + ((lot >>> 8) % 28), 2 + (lot % 3), 1)
  }
  // The second duck follows the first.
  for (const lag of [0, 0.9]) {
    const way = clock / 9 - lag
    drawDuck(brush, POND.x - 6 + 22 * Math.cos(way), POND.y + 9 * Math.sin(way), Math.sin(way) < 0 ? 1 : -1)
  }
}

/** Butterflies by day, fireflies at dusk. */
export function drawInsects(
  brush: Brush,
  seed: string,
  { x, y, width, height }: Camera,
  clock: number,
): void {
  for (let cy = Math.floor(y / CHUNK); cy * CHUNK < y + height; cy++)
    for (let cx = Math.floor(x / CHUNK); cx * CHUNK < x + width; cx++)
      for (let insect = brush.isDusk ? FIREFLIES_PER_CHUNK : 1; insect > 0; insect--) {
        const lot = hashOf(seed, 'insect', cx, cy, insect)
        const way = clock * (0.35 + (lot % 7) / 20) + lot
        const point = {
          x: (cx * CHUNK) / SCALE + (lot % 128) + 13 * Math.sin(way) + 5 * Math.sin(2.7 * way),
          y: (cy * CHUNK) / SCALE + ((lot >>> 8) % 128) + 8 * Math.cos(1.3 * way),
        }
        if (brush.isDusk) drawFirefly(brush, point, Math.sin(1.7 * clock + lot))
        else drawButterfly(brush, point, PETALS[lot % 4]!, Math.floor(6 * clock + lot) % 2 === 0)
      }
}

/** Shadows of clouds drift over the land by day. */
export function createSky(): (context: CanvasRenderingContext2D, camera: Camera, clock: number) => void {
  const cloud = paint(210, 90, false, ({ oval }) => {
    oval('#1d3b33', 70, 50, 56, 22)
    oval('#1d3b33', 112, 38, 50, 26)
    oval('#1d3b33', 150, 54, 52, 20)
  })
  return (context, camera, clock) => {
    const [left, top] = [camera.x / SCALE, camera.y / SCALE]
    context.globalAlpha = 0.05
    for (const [x, y] of CLOUDS) {
      const across = wrap(x + 5 * clock - left + cloud.width, SKY.width) - cloud.width
      const down = wrap(y + clock - top + cloud.height, SKY.height) - cloud.height
      // Painted twice, the second time smaller, which gives the shadow a soft rim.
      for (const rim of [0, 14])
        context.drawImage(
          cloud,
          Math.round(camera.x + (across + rim) * SCALE),
          Math.round(camera.y + (down + rim / 2) * SCALE),
          (cloud.width - 2 * rim) * SCALE,
          (cloud.height - rim) * SCALE,
        )
    }
    context.globalAlpha = 1
  }
}

function drawSmoke({ oval }: Brush, { x, y }: Point, clock: number): void {
  for (let puff = 0; puff < 4; puff++) {
    const age = (clock / 7 + puff / 4) % 1
    const alpha = Math.round(150 * Math.sin(Math.PI * Math.min(0.15 + age, 1)))
    const [across, up] = [12 * age * age + 1.5 * Math.sin(5 * age), 24 * age]
    oval(`#ffffff${alpha.toString(16).padStart(2, '0')}`, x + across, y - up, 2 + 3 * age, 1.5 + 2 * age)
  }
}

function drawButterfly({ box }: Brush, { x, y }: Point, colour: string, isOpen: boolean): void {
  box('#24402a22', x, y + 7, 3, 1)
  box('#6b452c', x, y - 1, 1, 2)
  if (isOpen) {
    box(colour, x - 2, y - 2, 2, 3)
    box(colour, x + 1, y - 2, 2, 3)
  } else box(colour, x, y - 3, 1, 2)
}

function drawFirefly({ glow, light }: Brush, { x, y }: Point, shine: number): void {
  if (shine < -0.4) return
  if (shine > 0.2) glow(x, y, 6)
  light(shine > 0.2 ? '#fff2a8' : '#b9a860', x, y)
}

export function drawSparks({ light }: Brush, { x, y }: Point, clock: number): void {
  for (let spark = 0; spark < 5; spark++) {
    const age = (clock / 1.6 + spark / 5) % 1
    light(
      age < 0.5 ? '#ffd36a' : '#f08a34',
      x / SCALE + 4 * Math.sin(7 * age + spark),
      y / SCALE - 6 - 18 * age,
    )
  }
}
