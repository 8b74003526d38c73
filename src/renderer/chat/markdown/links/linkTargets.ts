/** What the links of a chat lead to. */
import { decodedPart } from '../../../../lib/base/text/webAddress'
import { isViewableFilePath } from '../../../../lib/files/viewableFiles'

const FILE_ADDRESS = /^file:\/\//i
const SCHEME = /^[a-z][a-z\d+.-]*:/i
const MARKDOWN_FILE = /\.(?:md|markdown|mdown|mkd)$/i

/** The markdown renderer drops addresses that it doesn't know. Those of files on this computer are wanted here. */
export const keepFileUrl = (address: string, defaultFilter: (address: string) => string): string =>
  FILE_ADDRESS.test(address) ? address : defaultFilter(address)

/** The absolute path of a file on this computer, whether it is written as an address or as a path. */
export function localFilePathFromHref(href: string): string | null {
  const candidate = FILE_ADDRESS.test(href) ? pathOfAddress(href) : barePath(href)
  const path = candidate && decodedPart(candidate)
  return path?.startsWith('/') && !path.includes('\0') && /\.[a-z\d]+$/i.test(path) ? path : null
}

/** The path of a markdown document: absolute, or relative to the project. */
export function markdownLinkPath(href: string): string | null {
  const local = localFilePathFromHref(href)
  if (local && MARKDOWN_FILE.test(local)) return local
  if (SCHEME.test(href) || /^[/#?]/.test(href)) return null
  const path = decodedPart(withoutQuery(href))
  return path && MARKDOWN_FILE.test(path) && !/^\/|[\\\0-\x1f]/.test(path) ? path : null
}

export function isWebAddress(href: string): boolean {
  return /^https?:\/\//i.test(href) && URL.canParse(href)
}

/** The main process hands these to the person's mail program. */
export const isMailAddress = (href: string): boolean => /^mailto:/i.test(href)

/** A link to any other address would be relative to the page, and could reload it. */
export const leadsSomewhere = (href: string): boolean =>
  isWebAddress(href) ||
  isMailAddress(href) ||
  markdownLinkPath(href) !== null ||
  isViewableFilePath(localFilePathFromHref(href) ?? '')

function pathOfAddress(href: string): string | null {
  if (!URL.canParse(href)) return null
  const { host, pathname } = new URL(href)
  return host === '' || host === 'localhost' ? pathname : null
}

const barePath = (href: string) => (/^\/[^/\\]/.test(href) ? withoutQuery(href) : null)
const withoutQuery = (href: string) => href.split(/[?#]/, 1)[0]!
