/** One square of the wilderness without its trees, as figures can walk behind those. */
import { CHUNK, landmarkOf, type WildChunk } from '../../../../lib/world/scene/wilderness'
import { type Bitmap, type Brush, paint, SCALE } from './brush'
import { drawGrass, drawTrails } from './ground'
import { chanceOf, drawLandmark, drawPond, drawProp, drawTuft, PETALS } from './nature'

const SIZE = CHUNK / SCALE

export function paintChunk(chunk: WildChunk, isDusk: boolean): Bitmap {
  const corner = { x: SIZE * chunk.x, y: SIZE * chunk.y }
  return paint(SIZE, SIZE, isDusk, brush => {
    const below = chanceOf(chunk.seed, 'undergrowth', chunk.x, chunk.y)
    drawGrass(brush, SIZE, SIZE, corner)
    drawUndergrowth(brush, chunk.biome, below)
    drawTrails(brush, SIZE, corner)
    if (chunk.biome === 'lake') drawPond(brush, 103, 105, 17 + below(4), 11 + below(5))
    const landmark = landmarkOf(chunk)
    if (landmark)
      drawLandmark(brush, landmark.kind, landmark.x / SCALE - corner.x, landmark.y / SCALE - corner.y)
    for (const prop of chunk.props)
      if (prop.kind !== 'tree') drawProp(brush, prop, prop.x / SCALE, prop.y / SCALE)
  })
}

/** Patches of plants that are low enough to walk through. */
function drawUndergrowth(brush: Brush, biome: WildChunk['biome'], below: (limit: number) => number): void {
  const { box } = brush
  const tuft = (x: number, y: number) => drawTuft(brush, x, y)
  const bloom = (colour: string) => (x: number, y: number) => {
    box('#5f9a52', x, y - 1, 1, 2)
    box(colour, x, y - 3, 2, 2)
  }
  const leaf = (x: number, y: number) => box(below(2) ? '#d58a45' : '#c9b054', x, y, 2, 1)
  const toadstool = (x: number, y: number) => {
    if (below(4)) return tuft(x, y)
    box('#f6ead0', x, y - 2, 2, 3)
    box('#d9604c', x - 2, y - 4, 6, 2)
    box('#d9604c', x - 1, y - 5, 4, 1)
    box('#fff6e0', x + 1, y - 4)
  }
  const petals = () => bloom(PETALS[below(PETALS.length)]!)
  const drifts = {
    meadow: [tuft, petals(), petals()],
    forest: [leaf, tuft, toadstool],
    lake: [tuft, bloom(PETALS[0])],
  }
  for (const draw of drifts[biome]) {
    const [x, y] = [24 + below(SIZE - 48), 18 + below(SIZE - 32)]
    for (let left = 8 + below(12); left > 0; left--)
      draw(x + below(20) - below(20), y + below(11) - below(11))
  }
}
