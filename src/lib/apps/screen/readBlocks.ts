/** Typed JSON, an HTML report or plain text, as the blocks of a screen. */
import type { AppBlock } from '../../../types'
import type { Fields } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { decodeEntities, htmlToText, sanitizeHtml } from '../../base/text/sanitizeHtml'
import { normBlocks } from './normalizeExperience'
import { isRecordLike, textForm } from './rawValues'

const MAX_BLOCKS = 300
const MAX_DEPTH = 24

const names = (list: string) => new Set(list.split(' '))
const VOID = names('br hr img col')
const CONTAINERS = names('div section article main header footer aside nav body html hgroup')
const INLINE = names('a strong b em i u s small sub sup mark del ins abbr cite q time code kbd samp var span')

export interface ReadBlocks {
  format: 'json' | 'html' | 'text' | 'empty'
  blocks: AppBlock[]
}

export function readBlocks(input: unknown): ReadBlocks {
  const read = (format: ReadBlocks['format'], raw: unknown) => ({
    format,
    blocks: normBlocks(raw).slice(0, MAX_BLOCKS),
  })
  if (isRecordLike(input))
    return read('json', [input, input.blocks, input.entry].find(Array.isArray) ?? [input])
  const text = textForm(input).trim()
  if (!text) return read('empty', [])
  const parsed = /^[{[]/.test(text) && jsonOf(text)
  if (parsed) return readBlocks(parsed)
  const firstTag = text.search(/<\/?[a-z!]/i)
  const isHtml = firstTag >= 0 && text.includes('>', firstTag)
  return isHtml ? read('html', htmlToBlocks(text)) : read('text', [{ type: 'text', text }])
}

/** Removes wrappers; what has no block type stays HTML. The blocks aren't normalized yet. */
export function htmlToBlocks(html: string): Fields[] {
  const tokens = sanitizeHtml(html)
    .split(/(<\/?[a-z][^>]*>)/i)
    .filter(Boolean)
    .map((raw): Token => {
      const [, slash, name = ''] = /^<(\/?)([a-z][a-z\d]*)/i.exec(raw) ?? []
      return { raw, name: name.toLowerCase(), kind: !name ? 'text' : slash ? 'close' : 'open' }
    })
  return decompose(tokens, 0)
}

interface Token {
  kind: 'text' | 'open' | 'close'
  name: string
  raw: string
}

function decompose(tokens: Token[], depth: number): Fields[] {
  if (depth > MAX_DEPTH) return [{ type: 'html', html: markupOf(tokens) }]
  const blocks: Fields[][] = []
  let running = ''
  const flush = () => {
    blocks.push(paragraph(running))
    running = ''
  }
  for (const { token, inner } of nodesOf(tokens)) {
    if (token.kind === 'text') running += token.raw
    else if (INLINE.has(token.name)) running += ` ${markupOf(inner)} `
    else if (token.name !== 'br' && token.name !== 'hr') {
      flush()
      blocks.push(blocksOfElement(token, inner, depth))
    }
  }
  flush()
  return blocks.flat()
}

function blocksOfElement({ name, raw }: Token, inner: Token[], depth: number): Fields[] {
  if (CONTAINERS.has(name)) return decompose(inner, depth + 1)
  if (/^h[1-6]$/.test(name))
    return [{ type: 'heading', level: Number(name[1]), text: htmlToText(markupOf(inner)) }]
  if (name === 'p') return paragraph(markupOf(inner))
  if (name === 'img') {
    const src = attribute(raw, 'src')
    return src ? [{ type: 'image', src, alt: attribute(raw, 'alt') }] : []
  }
  if (name === 'ul' || name === 'ol') {
    const items = nodesOf(inner)
      .flatMap(node => (node.token.name === 'li' && itemText(node.inner)) || [])
      .map((title, index) => ({ id: `li-${index + 1}`, title }))
    return items.length > 0 ? [{ type: 'list', items }] : []
  }
  return [{ type: 'html', html: `${raw}${markupOf(inner)}</${name}>` }]
}

/** The texts and elements of one level. An unclosed element extends to the end. */
function nodesOf(tokens: Token[]): { token: Token; inner: Token[] }[] {
  const nodes: ReturnType<typeof nodesOf> = []
  let open = 0
  for (const token of tokens) {
    const step = token.kind === 'text' || VOID.has(token.name) ? 0 : token.kind === 'open' ? 1 : -1
    if (open === 0 && token.kind !== 'close') nodes.push({ token, inner: [] })
    else if (open > 0 && open + step > 0) nodes.at(-1)!.inner.push(token)
    open = Math.max(0, open + step)
  }
  return nodes
}

const markupOf = (tokens: Token[]) => tokens.map(({ raw }) => raw).join('')

/** Adds a space before the items of an inner list, which would otherwise join the word before. */
const itemText = (inner: Token[]) => htmlToText(markupOf(inner).replaceAll('<li', ' <li'))

function paragraph(markup: string): Fields[] {
  const text = htmlToText(markup)
  return text ? [{ type: 'text', text }] : []
}

/** The sanitizer has put every value in double quotes. */
const attribute = (tag: string, name: string) =>
  decodeEntities(new RegExp(` ${name}="([^"]*)"`).exec(tag)?.[1] ?? '')
