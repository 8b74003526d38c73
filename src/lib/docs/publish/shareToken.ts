/**
 * The `share_token` line in a document's front matter, by which a moved or copied document keeps its link. Pages import
 * this too. Writing it leaves every other byte as it is.
 */
import { textOf } from '../../base/json/fields'

const LINE = /([^\r\n]*)(\r\n|\r|\n|$)/g
const TOKEN_LINE = /^(\s*share_token\s*:\s*)(.*)$/s

export function readFrontMatterShareToken(document: unknown): string {
  return tokenIn(frontMatterOf(textOf(document))?.tokenLine?.rawValue ?? '')
}

export function upsertFrontMatterShareToken(document: unknown, shareToken: unknown): string {
  const [text, token] = [textOf(document), textOf(shareToken).trim()]
  if (!token) return text
  const eol = /\r\n|\r|\n/.exec(text)?.[0] ?? '\n'
  const newLine = `share_token: ${token}${eol}`
  const frontMatter = frontMatterOf(text)
  if (!frontMatter) return `---${eol}${newLine}---${eol}${eol}${text}`

  const { tokenLine, closingAt } = frontMatter
  if (!tokenLine) return text.slice(0, closingAt) + newLine + text.slice(closingAt)
  const { valueAt, rawValue } = tokenLine
  if (tokenIn(rawValue) === token) return text
  const comment = rawValue.slice(commentStart(rawValue))
  return text.slice(0, valueAt) + token + (comment && ` ${comment}`) + text.slice(valueAt + rawValue.length)
}

function frontMatterOf(text: string) {
  const lines = text.matchAll(LINE)
  if (lines.next().value?.[1]?.trim() !== '---') return
  let tokenLine: { valueAt: number; rawValue: string } | undefined
  for (const { 1: line = '', index } of lines) {
    if (line.trim() === '---') return { tokenLine, closingAt: index }
    const [, prefix, rawValue = ''] = TOKEN_LINE.exec(line) ?? []
    if (prefix) tokenLine ??= { valueAt: index + prefix.length, rawValue }
  }
}

function tokenIn(rawValue: string): string {
  const value = rawValue.trim()
  if (!/^["']./s.test(value)) return value.slice(0, commentStart(value)).trim()
  if (value.startsWith("'")) return value.split("'")[1]!
  return /^"((?:\\.|[^"])*)/s.exec(value)![1]!.replace(/\\(.)/gs, '$1')
}

/** The length of the value when it has no comment. */
function commentStart(value: string): number {
  let quote = ''
  for (let at = 0; at < value.length; at++) {
    const letter = value[at]!
    if (quote === '"' && letter === '\\') at++
    else if (quote) quote = letter === quote ? '' : quote
    else if (letter === '"' || letter === "'") quote = letter
    else if (letter === '#' && !value[at - 1]?.trim()) return at
  }
  return value.length
}
