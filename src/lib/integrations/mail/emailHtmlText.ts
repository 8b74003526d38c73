/** Turns an HTML-only mail into text. As anybody can send one, every step takes only linear time. */
import { lineStart } from '../../base/text/plainText'

/** Doesn't match plain text that merely mentions a tag, or has an address in angle brackets. */
export const INBOX_HTML_BODY_RE =
  /^\s*<(?:!doctype|html|head|body|div|table|p|center|span|font)\b|<\/(?:html|body)\s*>/i

const LONGEST_LINK = 2000

const NAMED_CHARACTERS = new Map(
  Object.entries({
    amp: '&',
    lt: '<',
    gt: '>',
    quot: '"',
    apos: "'",
    nbsp: ' ',
    rsquo: '’',
    lsquo: '‘',
    rdquo: '”',
    ldquo: '“',
    mdash: '—',
    ndash: '–',
    hellip: '…',
    copy: '©',
    reg: '®',
    trade: '™',
    bull: '•',
  }),
)

/** The readable part of a mail, as plain text. */
export function readableBody(given: string): { body: string; wasHtml: boolean } {
  const source = given.replaceAll('\r\n', '\n').trim().slice(0, 200_000)
  const wasHtml = INBOX_HTML_BODY_RE.test(source)
  return { body: (wasHtml ? htmlEmailToText(source) : source).slice(0, 20_000), wasHtml }
}

export function htmlEmailToText(html: string): string {
  let text = html
  for (const name of ['style', 'script', 'head'])
    text = withoutBlocks(text, new RegExp(`<${name}(?![\\w:-])`, 'gi'), new RegExp(`</${name}>`, 'gi'))
  text = withLinksAsText(withoutBlocks(text, /<!--/g, /-->/g))
  text = inTagged(text, tagged =>
    tagged
      .replace(/<br\b[^>]*>|<\/(?:p|div|tr|li|h[1-6]|blockquote)\s*>/gi, '\n')
      .replace(/<\/t[dh]\s*>/gi, ' '),
  )
  text = inTagged(text, tagged => tagged.replace(/<li\b[^>]*>/gi, '- '))
  return decodeReferences(withoutTags(text, ''))
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/[ \t]\n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

/** An unclosed block extends to the end. */
function withoutBlocks(text: string, opener: RegExp, closer: RegExp): string {
  let kept = ''
  let from = 0
  for (let start = find(opener, text, 0); start; start = find(opener, text, from)) {
    kept += text.slice(from, start.index)
    if (!find(closer, text, opener.lastIndex)) return kept
    from = closer.lastIndex
  }
  return kept + text.slice(from)
}

function withLinksAsText(html: string): string {
  const opener = /<a(?![\w:-])/gi
  const closer = /<\/a\s*>/gi
  let kept = ''
  let from = 0
  let close = find(closer, html, 0)
  for (let start = opener.exec(html); start && close; start = opener.exec(html)) {
    const inside = html.indexOf('>', start.index) + 1
    // Searches for the next closing tag only once, however many links open before it.
    if (close.index < inside) close = find(closer, html, inside)
    if (!close) break
    opener.lastIndex = inside
    const address = close.index - inside <= LONGEST_LINK ? hrefOf(html.slice(start.index, inside)) : undefined
    if (address === undefined) continue
    kept += html.slice(from, start.index) + linkText(html.slice(inside, close.index), address.trim())
    from = opener.lastIndex = close.index + close[0].length
  }
  return kept + html.slice(from)
}

function hrefOf(tag: string): string | undefined {
  const found = /\shref\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+))/i.exec(tag)
  return found?.[1] ?? found?.[2] ?? found?.[3]
}

function linkText(content: string, address: string): string {
  const label = lineStart(withoutTags(content, ' '), 200)
  if (!/^https?:\/\//i.test(address) || address.length > LONGEST_LINK) return label
  return label && label !== address ? `${label} (${address})` : address
}

const withoutTags = (text: string, instead: string) =>
  inTagged(text, tagged => tagged.replace(/<[^>]+>/g, instead))

/** Leaves out the text after the last ">", where every "<" would be searched to the end in vain. */
function inTagged(text: string, change: (tagged: string) => string): string {
  const end = text.lastIndexOf('>') + 1
  return change(text.slice(0, end)) + text.slice(end)
}

/** In one pass, so that a decoded "&" never starts another reference. */
const decodeReferences = (text: string) =>
  text.replace(/&(?:#x[\da-f]{1,6}|#\d{1,7}|[a-z]{2,6});/gi, reference => {
    const name = reference.slice(1, -1).toLowerCase()
    if (name[0] !== '#') return NAMED_CHARACTERS.get(name) ?? reference
    const codePoint = Number(`0${name.slice(1)}`)
    return codePoint >= 1 && codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : ''
  })

function find(pattern: RegExp, text: string, from: number): RegExpExecArray | null {
  pattern.lastIndex = from
  return pattern.exec(text)
}
