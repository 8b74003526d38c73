import { bakeStyles, type Pairs } from './pairs'
import { PAPER } from './printCss'

const SVG = 'http://www.w3.org/2000/svg'
/** Drawn larger than it is shown, a picture stays sharp on paper. */
const SHARPNESS = 2

interface Size {
  width: number
  height: number
}

/** What can't be made a picture is left out of a rasterized export. */
export async function bakeSvgs(pairs: Pairs, rasterize: boolean): Promise<void> {
  const outermost = pairs<SVGSVGElement>('svg:not(svg svg)')
  await Promise.all(
    outermost.map(async ({ live, copied }) => {
      try {
        for (const text of pairs<SVGTextElement>('text', copied))
          bakeStyles(text.live, text.copied, 'font-size', 'font-family', 'font-weight', 'font-style')
        const size = bakeSize(live, copied, rasterize)
        bakeSvgRotation(live, copied)
        if (rasterize) await replaceByPicture(copied, size, overhangOf(live))
      } catch {
        if (rasterize) copied.remove()
      }
    }),
  )
}

function bakeSize(live: SVGSVGElement, copied: SVGSVGElement, rasterize: boolean): Size {
  const [shown, view] = [live.getBoundingClientRect(), live.viewBox.baseVal]
  const width = Math.round(shown.width) || view.width || 320
  const height = Math.round(shown.height) || view.height || 170
  copied.setAttribute('xmlns', SVG)
  copied.setAttribute('width', String(width))
  copied.setAttribute('height', String(height))
  // A picture that fills its box still does. A view box lets a narrower page scale the others, not cut them.
  if (live.getAttribute('width') === '100%' && !rasterize)
    Object.assign(copied.style, { width: '100%', height: `${height}px` })
  else if (!view.width) copied.setAttribute('viewBox', `0 0 ${width} ${height}`)
  return { width, height }
}

function bakeSvgRotation(live: SVGSVGElement, copied: SVGSVGElement): void {
  const { a, b, is2D } = new DOMMatrix(getComputedStyle(live).transform)
  const angle = Math.round((Math.atan2(b, a) * 180) / Math.PI)
  if (!is2D || angle === 0) return
  const { x, y, width, height } = copied.viewBox.baseVal
  const turned = document.createElementNS(SVG, 'g')
  turned.setAttribute('transform', `rotate(${angle} ${x + width / 2} ${y + height / 2})`)
  turned.append(...copied.childNodes)
  copied.append(turned)
  copied.style.transform = 'none'
}

/** How far it draws beyond its left edge, as a chart does with the numbers of its axis. */
function overhangOf(live: SVGSVGElement): number {
  const drawsOutside = getComputedStyle(live).overflow === 'visible' && !live.hasAttribute('viewBox')
  return drawsOutside ? Math.max(0, Math.ceil(-live.getBBox().x)) : 0
}

async function replaceByPicture(svg: SVGSVGElement, { width, height }: Size, overhang: number) {
  const size = { width: width + overhang, height }
  const drawing = new XMLSerializer().serializeToString(svg)
  const sheet = `<svg xmlns="${SVG}" viewBox="${-overhang} 0 ${size.width} ${height}" color="${PAPER.ink}">${drawing}</svg>`
  const picture = new Image(size.width)
  picture.alt = svg.ariaLabel ?? ''
  if (overhang) picture.style.cssText = `margin-left:${-overhang}px;max-width:calc(100% + ${overhang}px)`
  picture.src = await rasterizeSvg(sheet, size)
  svg.replaceWith(picture)
}

async function rasterizeSvg(text: string, { width, height }: Size): Promise<string> {
  const drawing = new Image()
  drawing.src = URL.createObjectURL(new Blob([text], { type: 'image/svg+xml;charset=utf-8' }))
  try {
    await drawing.decode().catch(cause => Promise.reject(new Error('svg load failed', { cause })))
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, width * SHARPNESS)
    canvas.height = Math.max(1, height * SHARPNESS)
    const context = canvas.getContext('2d')
    if (!context) throw new Error('no 2d context')
    context.fillStyle = '#ffffff'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.drawImage(drawing, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL('image/png')
  } finally {
    URL.revokeObjectURL(drawing.src)
  }
}
