/** Turns a document's data fences into raw blocks, for the editor and for documents opened as apps. */
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { isRecordLike, textForm } from './rawValues'

export const DATA_FENCES: ReadonlySet<string> = new Set(['chart', 'gauge', 'metric', 'graph'])

export function embedBlockToRawBlock(kind: string, body: string): Fields | null {
  const config = jsonOf(body)
  if (!isRecordLike(config)) return null
  const { title, caption, value, accent } = config
  const label = config.label ?? title
  switch (kind) {
    case 'chart': {
      const { name, color, data, unit } = config
      const series = Array.isArray(config.series) ? config.series : [{ name, color, points: data }]
      if (!series.some(each => listOf(recordOf(each).points).length > 0)) return null
      return { type: 'chart', kind: config.kind || config.type || 'bar', title, unit, caption, series }
    }
    case 'gauge':
      return { type: 'gauge', label, value, max: config.max, accent, caption }
    case 'metric':
      return { type: 'stat', label, value: textForm(value), accent }
    case 'graph':
      return Array.isArray(config)
        ? null
        : { type: 'graph', title, caption, nodes: config.nodes, edges: config.edges }
    default:
      return null
  }
}
