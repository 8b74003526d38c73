/** A card's picture as SVG. The model chooses a shape and words; its text never becomes markup. */
import type { MindIdea } from '../../../../types'
import { sum } from '../../../base/statistics'
import { type Boxes, CANVAS_WIDTH, layOut, type Point } from './layouts'

const PADDING = 32
const ROW_HEIGHT = 24
const STROKE = 'stroke="#ad7b38" stroke-width="2"'

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
}
const NO_XML_CHARACTER = /[\p{Cs}\ufffe\uffff]/gu
/** Harmless as text, but a filter for such words would refuse the picture. */
const SUSPECT_WORD = /script|image|href|foreignObject|url\(|https?:|\bon\w+=/gi

export function drawPicture(shape: MindIdea['shape'], labels: string[]): string {
  const words = labels.flatMap(label => label.split(' '))
  const width = Math.max(224, Math.ceil(Math.max(...words.map(widthOf)) + PADDING))
  const wrapped = labels.map(label => wrap(label, width - PADDING))
  const height = Math.max(56, ROW_HEIGHT * (Math.max(...wrapped.map(rows => rows.length)) + 1))
  const boxes = { count: labels.length, width, height }
  const { canvasHeight, centres, lines, circles = [] } = layOut(shape, boxes)
  return [
    `<svg viewBox="0 0 ${CANVAS_WIDTH} ${canvasHeight}" role="img"><title>Mind idea</title>`,
    `<rect width="${CANVAS_WIDTH}" height="${canvasHeight}" rx="20" fill="#fbf4e8"/>`,
    ...circles.map(
      ({ centre: [x, y], radius }) => `<circle cx="${x}" cy="${y}" r="${radius}" fill="none" ${STROKE}/>`,
    ),
    ...lines.map(data => `<path d="${data}" fill="none" ${STROKE}/>`),
    ...centres.map((centre, index) => drawBox(centre, wrapped[index]!, boxes)),
    '</svg>',
  ].join('')
}

function drawBox([x, y]: Point, rows: string[], { width, height }: Boxes): string {
  const top = y - (ROW_HEIGHT / 2) * (rows.length - 1)
  // The space keeps the words apart in the plain text.
  const spans = rows.map(
    (row, index) =>
      `<tspan x="${x}" y="${top + index * ROW_HEIGHT}">${escaped(row)}${index < rows.length - 1 ? ' ' : ''}</tspan>`,
  )
  return (
    `<rect x="${x - width / 2}" y="${y - height / 2}" width="${width}" height="${height}" rx="12" fill="#fff8eb" ${STROKE}/>` +
    `<text text-anchor="middle" dominant-baseline="central" font-family="monospace" font-size="20" fill="#493723">${spans.join('')}</text>`
  )
}

function wrap(label: string, widest: number): string[] {
  const rows: string[] = []
  for (const word of label.split(' ')) {
    const fits = rows.length > 0 && widthOf(`${rows.at(-1)} ${word}`) <= widest
    rows.push(fits ? `${rows.pop()} ${word}` : word)
  }
  return rows
}

/** Sums whole numbers, so that no rounding error widens a box. */
const widthOf = (text: string): number => sum([...text].map(sign => (sign > '\u00ff' ? 200 : 124))) / 10

const escaped = (text: string): string =>
  text
    .replace(NO_XML_CHARACTER, '\ufffd')
    .replace(/[&<>"']/g, sign => ENTITIES[sign]!)
    .replace(SUSPECT_WORD, word => [...word].map(sign => `&#${sign.codePointAt(0)};`).join(''))
