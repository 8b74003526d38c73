import type { AppChartPoint } from '../../../../types'
import { finiteNumber, listOf, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import type { FeedVisual } from '../records'
import { each, firstOf, oneOf, text } from './rules'

const POINTS = { bar: { least: 1, most: 6 }, line: { least: 2, most: 60 } }
const LONGEST_DRAWING = 64_000
const USUAL_ATTRIBUTES = { xmlns: 'http://www.w3.org/2000/svg', 'font-family': 'system-ui, sans-serif' }

export function normalizeFeedVisual(value: unknown): FeedVisual | null {
  const raw = recordOf(value)
  const { kind } = raw
  const caption = text(raw.caption)
  const alt = trimmedTextOf(raw.alt)
  switch (kind) {
    case 'metric': {
      const [label, figure] = [raw.label, raw.value].map(text)
      return label && figure ? { kind, label, value: figure, change: text(raw.change) } : null
    }
    case 'chart': {
      const chart = oneOf(['bar', 'line'], raw.chart)
      const data = chart && whole(raw.data, pointOf, POINTS[chart])
      return (
        chart && data && { kind, chart, data, title: trimmedTextOf(raw.title), unit: text(raw.unit), caption }
      )
    }
    case 'before_after': {
      const [before, after] = [raw.before, raw.after].map(text)
      return before && after ? { kind, before, after, caption } : null
    }
    case 'steps': {
      const steps = whole(raw.steps, text, { least: 1, most: 4 })
      return steps && { kind, steps, caption }
    }
    case 'drawing': {
      const svg = cleanSvg(textOf(raw.svg))
      return svg ? { kind, svg, alt } : null
    }
    case 'image': {
      const src = firstOf(raw.url, raw.path, raw.src)
      return src && src.length <= 2048 && !/[\x00-\x1f]/.test(src) ? { kind, src, alt } : null
    }
    case 'code': {
      const code = textOf(raw.code).replace(/\r\n?/g, '\n').trimEnd()
      const language = trimmedTextOf(raw.language)
      if (!code || new TextEncoder().encode(code).length > 4096) return null
      return { kind, code, language: language.length <= 24 ? text(language) : null, caption }
    }
    default:
      return null
  }
}

/** All entries or none: with one missing, a chart or steps would mislead. */
function whole<Item>(
  list: unknown,
  read: (raw: unknown) => Item | null,
  { least, most }: typeof POINTS.bar,
): Item[] | null {
  const items = each(list, read)
  return items.length === listOf(list).length && items.length >= least && items.length <= most ? items : null
}

function pointOf(raw: unknown): AppChartPoint | null {
  const point = recordOf(raw)
  const value = finiteNumber(point.value)
  return value === null ? null : { label: String(point.label ?? ''), value }
}

/** Drawings are only shown as pictures, in which nothing runs or loads. Null for a drawing that tries to. */
function cleanSvg(markup: string): string | null {
  const start = markup.indexOf('<svg')
  const end = markup.lastIndexOf('</svg>')
  if (start < 0 || end < start || markup.length > LONGEST_DRAWING) return null
  const svg = markup.slice(start, end + '</svg>'.length)
  if (/<(?:script|foreignObject|iframe)\b|\son[a-z]+\s*=|href\s*=\s*["'](?!#)/i.test(svg)) return null
  const tag = svg.slice(0, svg.indexOf('>'))
  const missing = Object.entries(USUAL_ATTRIBUTES).filter(([name]) => !tag.includes(`${name}=`))
  return svg.replace('<svg', ['<svg', ...missing.map(([name, value]) => `${name}="${value}"`)].join(' '))
}
