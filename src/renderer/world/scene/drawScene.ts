/** Composes a frame from bitmaps that are painted once for each theme. */
import type { BorderTree } from '../../../lib/world/scene/border'
import { BENCHES, HEIGHT, isInVillage, type Point, WIDTH, WORK_BOARD } from '../../../lib/world/scene/village'
import { CHUNK, chunkName, generateWildChunk, landmarkOf } from '../../../lib/world/scene/wilderness'
import type { WorldCampaign, WorldMember } from '../../../types'
import { type Bitmap, type Brush, brushFor, paint, SCALE } from './art/brush'
import { drawBench, drawFeatureBed, drawHall, drawTaskSign } from './art/buildings'
import { paintChunk } from './art/chunkPicture'
import { AVATAR, drawSpeech, FACINGS, type Facing, FRAME, paintFigure, STANDING } from './art/figures'
import { createSky, drawInsects, drawSparks, drawStirrings } from './art/life'
import { drawTree } from './art/nature'
import { villagePicture } from './art/villagePicture'
import type { Stage } from './stage'

export interface Camera extends Point {
  width: number
  height: number
}

export interface Figure {
  point: Point
  facing: Facing
  isWalking: boolean
}

export interface Frame {
  camera: Camera
  stage: Stage
  avatar: Figure
  teammates: readonly (Figure & { member: WorldMember })[]
  /** In seconds. Stays at 0 if the person prefers less motion. */
  clock: number
  isDusk: boolean
}

const MOST_BITMAPS = 400
const FLAGS: Partial<Record<WorldCampaign['state'], string>> = {
  running: '#4fbf7a',
  needs_you: '#f6b73c',
  done: '#6aa5ee',
}

export function createSceneDrawer(
  context: CanvasRenderingContext2D,
  seed: string,
  trees: readonly BorderTree[],
) {
  const bitmaps = new Map<string, Bitmap>()
  const [byDay, atDusk] = [brushFor(context, false), brushFor(context, true)]
  const drawClouds = createSky()
  const font = `600 12px ${getComputedStyle(context.canvas).fontFamily}`

  return function drawScene({ camera, stage, avatar, teammates, clock, isDusk }: Frame): void {
    function bitmapOf(name: string, make: () => Bitmap): Bitmap {
      const key = `${isDusk} ${name}`
      const bitmap = bitmaps.get(key) ?? make()
      // Moves the bitmap to the end, so that the least recently used one is first and is dropped.
      bitmaps.delete(key)
      bitmaps.set(key, bitmap)
      if (bitmaps.size > MOST_BITMAPS) bitmaps.delete(bitmaps.keys().next().value!)
      return bitmap
    }
    /** Draws things that are painted anew in every frame. */
    function inPixels(draw: (brush: Brush) => void): void {
      context.save()
      context.scale(SCALE, SCALE)
      draw(isDusk ? atDusk : byDay)
      context.restore()
    }
    const put = (bitmap: Bitmap, x: number, y: number) =>
      context.drawImage(bitmap, Math.round(x), Math.round(y), bitmap.width * SCALE, bitmap.height * SCALE)

    /** Upright things are drawn from back to front. */
    const upright: { y: number; draw(): void }[] = []
    function stand(
      { x, y }: Point,
      name: string,
      size: number,
      draw: (brush: Brush, x: number, y: number) => void,
    ): void {
      const reach = size * SCALE
      if (x < camera.x - reach || x > camera.x + camera.width + reach) return
      if (y < camera.y - reach || y > camera.y + camera.height + reach) return
      const bitmap = bitmapOf(name, () =>
        paint(size, size, isDusk, brush => draw(brush, size / 2, size - 10)),
      )
      upright.push({ y, draw: () => put(bitmap, x - reach / 2, y - reach + 10 * SCALE) })
    }
    const standTree = (point: Point, radius: number, crown: number) =>
      stand(point, `tree ${radius} ${crown}`, 2 * radius + 20, (brush, x, y) =>
        drawTree(brush, x, y, radius, crown),
      )
    function standFigure(slug: string, { point, facing, isWalking }: Figure, isBusy = false): void {
      const sheet = bitmapOf(`figure ${slug}`, () => paintFigure(slug))
      const { width, height, feet } = FRAME
      const column =
        isWalking && clock
          ? Math.floor(clock * 8) % 4
          : isBusy && clock
            ? Math.floor(clock * 3) % 4
            : STANDING
      const [x, y] = [Math.round(point.x - (width * SCALE) / 2), Math.round(point.y - feet * SCALE)]
      const draw = () =>
        context.drawImage(
          sheet,
          column * width,
          FACINGS.indexOf(facing) * height,
          width,
          height,
          x,
          y,
          width * SCALE,
          height * SCALE,
        )
      upright.push({ y: point.y, draw })
    }

    const density = context.canvas.width / camera.width
    context.setTransform(density, 0, 0, density, -camera.x * density, -camera.y * density)
    context.imageSmoothingEnabled = false
    // Includes one more chunk on each side, as crowns reach beyond theirs.
    for (let cy = Math.floor(camera.y / CHUNK); cy * CHUNK < camera.y + camera.height + 64; cy++)
      for (let cx = Math.floor((camera.x - 32) / CHUNK); cx * CHUNK < camera.x + camera.width + 32; cx++) {
        const [left, top] = [cx * CHUNK, cy * CHUNK]
        if (isInVillage({ x: left + 1, y: top + 1 })) continue
        const chunk = generateWildChunk(seed, cx, cy)
        put(
          bitmapOf(chunkName(chunk), () => paintChunk(chunk, isDusk)),
          left,
          top,
        )
        const landmark = landmarkOf(chunk)
        if (landmark?.kind === 'campfire') inPixels(brush => drawSparks(brush, landmark, clock))
        for (const { kind, x, y, variant } of chunk.props)
          if (kind === 'tree') standTree({ x: left + x, y: top + y }, 12 + variant, variant % 3)
      }
    if (camera.x < WIDTH && camera.y < HEIGHT && camera.x > -camera.width && camera.y > -camera.height) {
      put(villagePicture(isDusk), 0, 0)
      inPixels(brush => drawStirrings(brush, clock))
    }

    for (const tree of trees) standTree(tree, Math.round(tree.radius / SCALE), tree.variant % 3)
    for (const { x, y } of BENCHES) stand({ x, y: y + 2 }, 'bench', 40, drawBench)
    const wave = Math.floor(3 * clock) % 2
    for (const [at, { item, spot }] of stage.halls.entries())
      stand(spot, `hall ${at} ${item.state} ${wave}`, 80, (brush, x, y) =>
        drawHall(brush, x, y, at + 1, FLAGS[item.state] ?? '#a9aaa6', wave),
      )
    for (const {
      item: { files },
      spot,
    } of stage.beds)
      stand(spot, `bed ${files.length}`, 40, (brush, x, y) => drawFeatureBed(brush, x, y, files.length))
    for (const { spot } of stage.tasks) stand(spot, 'sign', 60, drawTaskSign)
    for (const figure of teammates)
      standFigure(figure.member.slug, figure, stage.working.has(figure.member.slug))
    standFigure(AVATAR, avatar)
    for (const { draw } of upright.sort((a, b) => a.y - b.y)) draw()
    inPixels(brush => drawInsects(brush, seed, camera, clock))
    if (!isDusk) drawClouds(context, camera, clock)

    function label(words: string, { x, y }: Point, down: number, room: number, isMarked = false): void {
      const text = fitted(context, words, room)
      const width = Math.ceil(context.measureText(text).width) + 12
      context.fillStyle = isMarked ? '#f6c945' : isDusk ? '#171b2be0' : '#fffaf0ee'
      context.beginPath()
      context.roundRect(Math.round(x - width / 2), Math.round(y + down - 9), width, 18, 4)
      context.fill()
      context.fillStyle = isDusk && !isMarked ? '#f1ecdf' : '#33291f'
      context.fillText(text, Math.round(x), Math.round(y + down + 1))
    }
    Object.assign(context, { font, textAlign: 'center', textBaseline: 'middle' })
    if (stage.hasWork) label('Work board', WORK_BOARD, -54, 100)
    for (const { item, spot } of stage.halls) label(item.title, spot, 18, 136)
    for (const { item, spot } of stage.beds) label(item.key, spot, 26, 100)
    for (const { item, spot } of stage.tasks) label(item.title, spot, -16, 90)
    for (const { member, point } of teammates) {
      label(member.name, point, -82, 72, member === stage.selected)
      if (stage.working.has(member.slug)) label('Working', point, 12, 72, true)
      if (stage.speaking === member.slug) inPixels(brush => drawSpeech(brush, point, clock))
    }
  }
}

function fitted(context: CanvasRenderingContext2D, text: string, room: number): string {
  const { width } = context.measureText(text)
  if (width <= room) return text
  const characters = [...text]
  return `${characters.slice(0, Math.floor((characters.length * room) / width) - 2).join('')}…`
}
