import { distance, type Point } from '../../../../lib/world/scene/village'
import { MAP } from '../../../../lib/world/view/villageRings'
import { type Bitmap, paint, SCALE } from './brush'
import { drawHamlet } from './buildings'
import { chanceOf, drawGrass, drawTree } from './nature'

/** The land from above: a house for each village, and a trail from each to the middle. */
export function paintMap(villages: readonly (Point & { roof: number })[], isDusk: boolean): Bitmap {
  const [width, height] = [MAP.width / SCALE, MAP.height / SCALE]
  const middle = { x: width / 2, y: height / 2 }
  const places = villages.map(({ x, y, roof }) => ({
    x: Math.round(x / SCALE),
    y: Math.round(y / SCALE),
    roof,
  }))
  return paint(width, height, isDusk, brush => {
    drawGrass(brush, width, height, 'map')
    for (const place of places)
      for (let part = 0; part < 1; part += 5 / Math.max(distance(place, middle), 5))
        brush.box(
          '#e3d7a3',
          place.x + (middle.x - place.x) * part,
          place.y + (middle.y - place.y) * part,
          2,
          2,
        )
    const below = chanceOf('woods')
    for (let y = 6; y < height + 8; y += 1.5) {
      const tree = { x: below(width), y }
      if (distance(tree, middle) > 70 && places.every(place => distance(place, tree) > 30))
        drawTree(brush, tree.x, y, 6 + below(3), below(12) ? below(3) : 3)
    }
    for (const { x, y, roof } of places) drawHamlet(brush, x, y, roof)
  })
}
