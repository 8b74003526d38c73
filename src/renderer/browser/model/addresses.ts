/** Addresses as the pane shows and offers them. */
import { DEFAULT_URL } from '../../../lib/browser/address'
import type { BrowserTab } from '../../../types'

const MAX_SUGGESTIONS = 6

export interface KnownPage {
  url: string
  title: string
}

/** Empty for a blank tab. After a failed load, the failed address. */
export const addressOf = (tab: BrowserTab | undefined): string =>
  tab?.failedWebUrl ?? (!tab || tab.url === DEFAULT_URL ? '' : tab.url)

export const shortAddress = (url: string): string =>
  url.replace(/^https?:\/\/(www\.)?/i, '').replace(/\/$/, '')

export const titleOf = (tab: BrowserTab): string =>
  (tab.url !== DEFAULT_URL && tab.title) || shortAddress(addressOf(tab)) || 'New tab'

/** Pages that contain every typed word. Addresses that begin with the text come first; the rest keeps its order. */
export function suggestionsFor(typed: string, pages: readonly KnownPage[]): KnownPage[] {
  const text = shortAddress(typed.trim()).toLowerCase()
  if (!text) return []
  const words = text.split(/\s+/)
  const found = new Map<string, KnownPage>()
  for (const page of pages) {
    const known = `${shortAddress(page.url)} ${page.title}`.toLowerCase()
    if (!found.has(page.url) && words.every(word => known.includes(word))) found.set(page.url, page)
  }
  const begins = ({ url }: KnownPage) => Number(shortAddress(url).toLowerCase().startsWith(text))
  return [...found.values()].sort((one, other) => begins(other) - begins(one)).slice(0, MAX_SUGGESTIONS)
}
