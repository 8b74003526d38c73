/** Fences that show as cards. The first word of the info string is the kind, the body a JSON object or CSV text. */
import { isRecord, jsonOf } from '../../base/json/json'
import type { MarkdownBlock } from './blocks'
import { fenced } from './serializeMarkdownBlocks'

/** These run a model when asked, and keep the result in their fence. */
export const EMBED_GENERATIVE_LANGS: ReadonlySet<string> = new Set([
  'image',
  'ask',
  'chart',
  'build',
  'mission',
  'interactive',
])

export const EMBED_BLOCK_LANGS: ReadonlySet<string> = new Set([
  ...EMBED_GENERATIVE_LANGS,
  'gauge',
  'metric',
  'fleet',
  'graph',
  'csv',
  'app',
])

export type EmbedConfig = Record<string, unknown>

export const embedKindOf = ({ lang = '' }: MarkdownBlock): string => /^\S*/.exec(lang)![0].toLowerCase()

/** "app" and "graph" are also the names of ordinary listings, so their bodies have to look the part. */
export function isEmbeddableCodeBlock(block: MarkdownBlock): boolean {
  const kind = embedKindOf(block)
  if (kind === 'graph') return parseConfig(block.text) !== undefined
  if (kind !== 'app') return EMBED_BLOCK_LANGS.has(kind)
  const config = parseConfig(block.text)
  const { fence, raw = fence } = block
  if (!config || block.fenceIndent || !raw?.endsWith(fence!)) return false
  return (
    config.slug === undefined || (typeof config.slug === 'string' && /^[a-z\d][a-z\d-]*$/.test(config.slug))
  )
}

export const fenceBody = (fence: string): string =>
  fence.replace(/^(```|~~~)[^\n]*\n?/, '').replace(/(^|\n)(```+|~~~+)\s*$/, '')

export const fenceConfig = (fence: string): EmbedConfig => parseConfig(fenceBody(fence)) ?? {}

export const configFence = (kind: string, config: EmbedConfig): string =>
  fenced({ lang: kind, text: JSON.stringify(config) })

export function parseConfig(body: string): EmbedConfig | undefined {
  const value = jsonOf(body)
  return isRecord(value) ? value : undefined
}
