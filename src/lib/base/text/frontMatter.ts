/**
 * The block between two lines of `---` at the very start of a markdown file. People and agents write these by hand and
 * seldom as valid YAML (`description: Use when: …`), so it is read line by line and every value is a text.
 */
import { jsonOf } from '../json/json'

export interface FrontMatter {
  /** The top-level `key: value` lines; of two with one key, the later. Nested lists and maps are left out. */
  fields: Record<string, string | undefined>
  /** The lines between the two marks as they stand, for readers with rules of their own; null without a block. */
  block: string | null
  /** What follows the block, or the whole text. */
  body: string
}

const BLOCK = /^---\r?\n([\s\S]*?)\r?\n---(?:\r?\n|$)/
const FIELD = /^([\w-]+):(.*)$/s
/** Announces a value on the indented lines below. */
const BLOCK_SCALAR = /^[|>][+-]?$/

export function readFrontMatter(text: string): FrontMatter {
  const [whole = '', block = null] = BLOCK.exec(text) ?? []
  const fields: FrontMatter['fields'] = Object.create(null)
  for (const line of block?.split('\n') ?? []) {
    const [, key, rest = ''] = FIELD.exec(line) ?? []
    const value = rest.trim()
    if (key && !BLOCK_SCALAR.test(value)) fields[key] = unquoted(value)
  }
  return { fields, block, body: text.slice(whole.length) }
}

function unquoted(value: string): string {
  if (!/^(["']).*\1$/s.test(value)) return value
  const decoded = jsonOf(value)
  return typeof decoded === 'string' ? decoded : value.slice(1, -1)
}
