/** Renders a document's data fences as static HTML, with the same cards as in screens. */
import { renderToStaticMarkup } from 'react-dom/server'
import { embedBlockToRawBlock } from '../../../lib/apps/screen/embedBlocks'
import { normBlock } from '../../../lib/apps/screen/normalizeExperience'
import { textForm } from '../../../lib/apps/screen/rawValues'
import { type Fields, listOf, recordOf } from '../../../lib/base/json/fields'
import { parseConfig } from '../../../lib/docs/markdown/embeds'
import type { AppBlock } from '../../../types'
import { DataCard } from './cards/DataCard'
import { FleetCard } from './cards/FleetCard'
import { paletteColor } from './cards/palette'

/** Undefined if the body gives no card. The caller sanitizes the result. */
export function renderEmbedBlockHtml(kind: string, body: string): string | undefined {
  const config = parseConfig(body)
  if (!config) return
  if (kind === 'fleet') return renderToStaticMarkup(<FleetCard config={config} />) || undefined
  const block =
    kind === 'graph'
      ? normalizeGraphEmbed(config)
      : normBlock(
          kind === 'image' ? { ...config, type: kind, src: config.url } : embedBlockToRawBlock(kind, body),
        )
  return block ? renderToStaticMarkup(<DataCard block={block} />) : undefined
}

/** Fences are written by hand: ids may have spaces around them, and nodes seldom have colours. */
function normalizeGraphEmbed(config: Fields): AppBlock | null {
  const trimmed = (raw: unknown, ...names: string[]) => ({
    ...recordOf(raw),
    ...Object.fromEntries(names.map(name => [name, textForm(recordOf(raw)[name]).trim()])),
  })
  const graph = normBlock({
    ...trimmed(config, 'title', 'caption'),
    type: 'graph',
    nodes: listOf(config.nodes).map(node => trimmed(node, 'id', 'label')),
    edges: listOf(config.edges).map(edge => trimmed(edge, 'from', 'to')),
  })
  if (graph?.type !== 'graph') return null
  return {
    ...graph,
    nodes: graph.nodes.map((node, at) => ({ ...node, color: node.color ?? paletteColor(at) })),
  }
}
