/**
 * Makes markup written by agents safe to insert into a window's page: what the lists below name stays, everything
 * else goes. Every tag that stays is written anew, so no attribute value can end its tag or open another. All of it
 * walks the text forwards only; markup that is broken on purpose takes no longer than any other.
 */
import { collapseSpaces } from './plainText'

const MAX_HTML_LEN = 200_000

/** Deleted with all they contain. */
const DROP_SUBTREE =
  `script style iframe object embed noscript template svg math head title textarea audio video
  frame frameset applet canvas`.split(/\s+/)

/** Deleted wherever they stand; what they contain stays as text. */
const DROP_TAG = 'link meta base input button select option form'.split(' ')

const ALLOWED_TAGS = new Set(
  `p div span br hr section article header footer main aside nav hgroup h1 h2 h3 h4 h5 h6 ul ol li dl dt dd table
  thead tbody tfoot tr td th caption colgroup col strong b em i u s small sub sup mark del ins abbr cite q time code
  pre kbd samp var blockquote figure figcaption a img`.split(/\s+/),
)
const VOID_TAGS = new Set(['br', 'hr', 'img', 'col'])
const GLOBAL_ATTRS = new Set('class title colspan rowspan align valign scope dir lang'.split(' '))
const TAG_ATTRS: Record<string, string[]> = { a: ['href'], img: ['src', 'alt', 'width', 'height'] }

const SAFE_SCHEMES = new Set(['http', 'https', 'mailto', 'tel'])
const RASTER_IMAGE = /^data:image\/(?:png|jpg|jpeg|gif|webp|avif);/

const NAMED_ENTITIES: Record<string, string> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  colon: ':',
  sol: '/',
  bsol: '\\',
  nbsp: ' ',
  tab: '\t',
  newline: '\n',
  lpar: '(',
  rpar: ')',
}

export function sanitizeHtml(markup?: string | null): string {
  const html = withoutDangerousParts((markup ?? '').slice(0, MAX_HTML_LEN))
  const commentEnd = forwardSearch(html, /-->/g)
  const sectionEnd = forwardSearch(html, /\]\]>/g)
  const tagEnd = forwardSearch(html, />/g)
  return replaceStretches(html, /<(?:!--|!\[CDATA\[|!|\/?[a-z])/gi, {
    // A comment or section that never ends is still a declaration, up to the next ">".
    endOf: (from, [opening]) =>
      (opening === '<!--' && commentEnd(from)) ||
      (opening === '<![CDATA[' && sectionEnd(from)) ||
      tagEnd(from),
    replace: token => (token.startsWith('<!') ? '' : rebuiltTag(token)),
    between: text => text.replaceAll('<', '&lt;').replaceAll('>', '&gt;'),
  })
}

/** One line of plain text. */
export function htmlToText(markup?: string | null): string {
  const html = withoutDangerousParts(markup ?? '')
  const text = replaceStretches(html, /</g, {
    endOf: forwardSearch(html, />/g),
    replace: tag => (BREAKING_TAG.test(tag) ? ' ' : ''),
  })
  return collapseSpaces(decodeEntities(text))
}

const BREAKING_TAG = /^<(?:br(?!\w)|\/(?:p|div|tr|li|h[1-6]|blockquote)\s*>)/i

/** Whether a link or an image source may stay: what a browser would make of it counts, not how it is written. */
export function isSafeUrl(value: string, { allowDataImage = false } = {}): boolean {
  const url = decodeEntities(value)
    .replace(/[\x00-\x20]/g, '')
    .trim()
    .toLowerCase()
  const scheme = /^([a-z][a-z\d+.-]*):/.exec(url)?.[1]
  if (scheme) return SAFE_SCHEMES.has(scheme) || (allowDataImage && RASTER_IMAGE.test(url))
  // Two slashes, which may be backslashes, lead to another host.
  return url !== '' && !/^[/\\]{2}/.test(url)
}

export function decodeEntities(text: string): string {
  return text
    .replace(/&#x([\da-f]+);?/gi, (_, digits) => characterOf(Number.parseInt(digits, 16)))
    .replace(/&#(\d+);?/g, (_, digits) => characterOf(Number.parseInt(digits, 10)))
    .replace(/&([a-z]+);/gi, (reference, name) => NAMED_ENTITIES[name.toLowerCase()] ?? reference)
}

const characterOf = (code: number) => (code <= 0x10ffff ? String.fromCodePoint(code) : '')

const TAG = /^<(\/?)([a-z\d]+)(.*?)\/?>$/is
const ATTRIBUTE = /([a-z_:][\w:.-]*)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/gi

function rebuiltTag(tag: string): string {
  const [, closing, writtenName = '', attributes = ''] = TAG.exec(tag) ?? []
  const name = writtenName.toLowerCase()
  if (!ALLOWED_TAGS.has(name)) return ''
  if (closing) return VOID_TAGS.has(name) ? '' : `</${name}>`

  const parts = [name]
  for (const [, written = '', ...values] of attributes.matchAll(ATTRIBUTE)) {
    const attribute = written.toLowerCase()
    const value = values.find(value => value !== undefined) ?? ''
    if (isAllowed(name, attribute, value)) parts.push(`${attribute}="${escaped(value)}"`)
  }
  if (name === 'a') parts.push('rel="noopener noreferrer"')
  return `<${parts.join(' ')}${VOID_TAGS.has(name) ? ' /' : ''}>`
}

function isAllowed(tag: string, attribute: string, value: string): boolean {
  if (GLOBAL_ATTRS.has(attribute)) return true
  if (!TAG_ATTRS[tag]?.includes(attribute)) return false
  if (attribute === 'href') return isSafeUrl(value)
  return attribute !== 'src' || isSafeUrl(value, { allowDataImage: true })
}

/** References stay as they are, so that a text sanitized twice still says the same. */
const escaped = (value: string) =>
  value
    .replace(/&(?!#\d|#x[\da-f]|[a-z][a-z\d]*;)/gi, '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')

function withoutDangerousParts(markup: string): string {
  let html = markup
  // A deletion can join the halves of another tag. The limit bounds the work; a tag that outlives it goes later.
  for (let pass = 0; pass < 8; pass++) {
    const before = html
    html = withoutSubtrees(before)
    if (html === before) break
  }
  return replaceStretches(html, openingOf(DROP_TAG), { endOf: forwardSearch(html, />/g), replace: () => '' })
}

function withoutSubtrees(html: string): string {
  const tagEnd = forwardSearch(html, />/g)
  const closingEnds = new Map(
    DROP_SUBTREE.map(name => [name, forwardSearch(html, new RegExp(`</${name}\\s*>`, 'gi'))]),
  )
  return replaceStretches(html, openingOf(DROP_SUBTREE), {
    endOf(from, [, name = '']) {
      const opened = tagEnd(from)
      return opened && closingEnds.get(name.toLowerCase())?.(opened)
    },
    replace: () => '',
  })
}

const openingOf = (names: string[]) => new RegExp(`<(${names.join('|')})(?!\\w)`, 'gi')

interface Replacement {
  /** Where the stretch that began with this opening ends; undefined when it doesn't, and is none. */
  endOf: (from: number, opening: RegExpExecArray) => number | undefined
  replace: (stretch: string) => string
  between?: (text: string) => string
}

/** Replaces every stretch that begins with `opening`, in one walk. */
function replaceStretches(
  html: string,
  opening: RegExp,
  { endOf, replace, between = text => text }: Replacement,
): string {
  let result = ''
  let done = 0
  for (const found of html.matchAll(opening)) {
    if (found.index < done) continue
    const end = endOf(found.index + found[0].length, found)
    if (!end) continue
    result += between(html.slice(done, found.index)) + replace(html.slice(found.index, end))
    done = end
  }
  return result + between(html.slice(done))
}

/**
 * Tells where the next match ends. Asked for positions in rising order it remembers what it found, or that there is
 * no more: thousands of tags that never close then cost one look at the text, not one each.
 */
function forwardSearch(text: string, pattern: RegExp): (from: number) => number | undefined {
  let next: { start: number; end: number } | null = { start: -1, end: 0 }
  return from => {
    if (next && next.start < from) {
      pattern.lastIndex = from
      const found = pattern.exec(text)
      next = found && { start: found.index, end: pattern.lastIndex }
    }
    return next?.end
  }
}
