/** What a typed text opens. All browsers of the application follow these rules, and pages may use them too. */
import { APPLICATION_ORIGIN, SHELL_ORIGIN } from '../../../shell/addresses'
import { isHttpUrl } from '../base/text/webAddress'

/** The address of a tab without a page. */
export const DEFAULT_URL = 'about:blank'

const SEARCH_PAGE = 'https://www.google.com/search'
const HOST_AND_PORT = /^([^\s:/?#]+):\d{1,5}(?:[/?#].*)?$/s
const SCHEME = /^[a-z][a-z\d+.-]*:/i
const LOCAL_PATH = /^(~|\.\.?\/|\/(?!\/)|\\\\|[a-z]:[/\\]|file:)/i

/**
 * A web address, or the address of a search for the words. Null for anything else, such as a path or another scheme.
 */
export function normalizeUrl(value: unknown): string | null {
  const text = String(value ?? '').trim()
  if (!text || isLocalPathInput(text)) return null
  const host = HOST_AND_PORT.exec(text)?.[1]
  if (host && (host.includes('.') || isLoopbackHost(host))) return withScheme(text)
  if (SCHEME.test(text)) return webAddressOf(text)
  if (/^\S+\.\S+$/.test(text) || isLoopbackHost(text)) return withScheme(text)
  // Half of a surrogate pair can't be encoded.
  return /\p{Surrogate}/u.test(text) ? null : `${SEARCH_PAGE}?q=${encodeURIComponent(text)}`
}

export const isLocalPathInput = (text: string): boolean => LOCAL_PATH.test(text)

export function isLoopbackHost(text: string): boolean {
  const address = `http://${text.trim()}`
  if (!URL.canParse(address)) return false
  return /^((.+\.)?localhost|\[::1\]|0\.0\.0\.0|127\.[\d.]+)\.?$/.test(new URL(address).hostname)
}

/** Null for what can't be opened again later: a project's board is served on another port at every start. */
export function restorableTabUrl(value: unknown): string | null {
  const address = normalizeUrl(value)
  if (!address?.startsWith('http://127.0.0.1:')) return address
  const { pathname, searchParams } = new URL(address)
  return pathname === '/' && searchParams.get('projectBoard') === '1' ? null : address
}

/**
 * The normal form of a complete http or https address. The application's own are no part of the web: a tab there
 * would read and write what the windows keep, such as drafts and the engines' defaults.
 */
export function webAddressOf(value: unknown): string | null {
  if (!isHttpUrl(value)) return null
  const { origin, href } = new URL(value)
  return origin === APPLICATION_ORIGIN || origin === SHELL_ORIGIN ? null : href
}

export const webOriginOf = (value: unknown): string | null =>
  isHttpUrl(value) ? new URL(value).origin : null

/** Empty unless the address is https and names no user or password. */
export function httpsOrigin(value: string): string {
  if (!URL.canParse(value)) return ''
  const { protocol, username, password, origin } = new URL(value)
  return protocol === 'https:' && !username && !password ? origin : ''
}

/** Host and port as people name a site. Empty for what is no web address. */
export const siteOf = (value: unknown): string =>
  isHttpUrl(value) ? new URL(value).host.replace(/^www\./, '') : ''

/** Whether a link surely leads to another site. For "a.co.uk" and "b.co.uk" that can't be told here. */
export function leavesSite(from: string, to: string): boolean {
  const domainOf = (url: string) => new URL(url).hostname.split('.').slice(-2).join('.')
  return isHttpUrl(from) && isHttpUrl(to) && domainOf(from) !== domainOf(to)
}

/** Development servers speak plain http. */
const withScheme = (text: string) => webAddressOf(`${isLoopbackHost(text) ? 'http' : 'https'}://${text}`)
