import { blinkPixels, labPixels, type Pixels, ROOMS } from './labPixels'
import type { LabScene, Room } from './labScene'

export function LabPicture({ scene }: { scene: LabScene }) {
  const where = `${ROOMS[scene.room].name} room${scene.activity ? `: ${scene.activity.text}` : ''}`
  return (
    <svg
      className="apps-zero-lab"
      viewBox="0 0 320 200"
      role="img"
      aria-label={`The lab of “${scene.title}”. ${where}`}
    >
      {rectangles(labPixels(scene))}
      <g data-blink={scene.blink}>{rectangles(blinkPixels(scene))}</g>
      {Object.entries(ROOMS).map(([id, { name, x, y }]) => (
        <text key={id} x={x + 5} y={y + 9} data-lit={scene.lit[id as Room] || undefined}>
          {name}
        </text>
      ))}
    </svg>
  )
}

const rectangles = (pixels: Pixels[]) =>
  pixels.map(([x, y, width, height, fill], layer) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a rectangle is nothing but its place in the order of painting
    <rect key={layer} {...{ x, y, width, height, fill }} />
  ))
