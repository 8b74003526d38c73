/** What typed and pasted text is meant as. */
import { isHttpUrl } from '../../base/text/webAddress'
import { type BlockType, headingOfLevel } from './blocks'
import { inlineMdToHtml } from './inlineHtml'
import { parseMarkdownBlocks } from './parseMarkdownBlocks'
import { quoteLines } from './serializeMarkdownBlocks'

const SHORTCUTS: [RegExp, BlockType][] = [
  [/^[-*+] $/, 'bullet'],
  [/^\d+\. $/, 'ordered'],
  [/^(- )?\[ ?\] $/, 'task'],
  [/^> $/, 'quote'],
  [/^```$/, 'code'],
]

/** The kind of block, when `typed` is a marker such as "# " and nothing more. */
export function detectShortcutType(typed: string): BlockType | undefined {
  if (/^#{1,6} $/.test(typed)) return headingOfLevel(typed.length - 1)
  return SHORTCUTS.find(([marker]) => marker.test(typed))?.[1]
}

export const isLinkAddress = (text: string): boolean => !/\s/.test(text) && isHttpUrl(text)

/** A parenthesis or a space would end the link's target early. */
export const linkTarget = (address: string): string =>
  address.replaceAll('(', '%28').replaceAll(')', '%29').replace(/\s/g, encodeURIComponent)

export const readsAsMarkdown = (text: string): boolean =>
  parseMarkdownBlocks(text).some(block => block.type !== 'p' || inlineMdToHtml(block.text).includes('<'))

const POST_HOST = /^https?:\/\/((www|mobile)\.)?(x|twitter)\.com\//i
const POST_PATH = /^\/(?:i\/web|(\w{1,15}))\/status\/(\d+)\/?$/

/** The link to a post on X, with the words copied above it, as a quote. */
export function postLinkToQuote(text: string): string | undefined {
  const lines = text.trim().split(/\r?\n/)
  const address = lines.pop()!.trim()
  const words = lines.join('\n').trim()
  if (!POST_HOST.test(address) || !isLinkAddress(address) || /https?:\/\//i.test(words)) return
  const [, handle = 'i', number] = POST_PATH.exec(new URL(address).pathname) ?? []
  if (!number) return
  const label = handle === 'i' ? 'Post on X' : `Post by @${handle}`
  return quoteLines([...words.split('\n'), `[${label}](https://x.com/${handle}/status/${number})`])
}
