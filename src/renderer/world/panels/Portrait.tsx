import { useLayoutEffect, useRef } from 'react'
import { FRAME, paintFigure, STANDING } from '../scene/art/figures'

/** A teammate's figure, from the top of the head to the belt. */
export function Portrait({ slug }: { slug: string }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const context = canvas.current!.getContext('2d')!
    context.reset()
    context.drawImage(paintFigure(slug), -STANDING * FRAME.width, -1)
  }, [slug])
  return <canvas ref={canvas} className="world-portrait" width={FRAME.width} height={FRAME.width} />
}
