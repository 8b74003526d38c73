/** The sites on a new tab: first the visited ones, the latest first, then the imported ones. */
import type { Bridge } from '../../../../bridge/page'
import { listOf, numberOf, recordOf, textOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { siteOf, webAddressOf } from '../../../lib/browser/address'
import { windowStorage } from '../../windowStorage'

const SITES_KEY = 'tarquen:browser-sites:v1'
export const MAX_SITES = 120

export interface SavedSite {
  url: string
  title: string
  host: string
  visitedAt: number
}

export const readSavedSites = (): SavedSite[] =>
  listOf(jsonOf(windowStorage.read(SITES_KEY) ?? '')).flatMap(entry => {
    const { url: address, title, visitedAt } = recordOf(entry)
    const url = webAddressOf(address)
    return url ? [{ url, title: textOf(title), host: siteOf(url), visitedAt: numberOf(visitedAt) ?? 0 }] : []
  })

export const writeSavedSites = (sites: SavedSite[]) => windowStorage.write(SITES_KEY, JSON.stringify(sites))

/** Saves only the site's front page, so that an hour on one site doesn't push all others out. */
export function withVisit(
  sites: SavedSite[],
  page: { url: string; title: string },
  visitedAt: number,
): SavedSite[] {
  const url = new URL('/', page.url).href
  const host = siteOf(url)
  const title = (page.url === url && page.title) || sites.find(site => site.url === url)?.title || host
  return [{ url, title, host, visitedAt }, ...sites.filter(site => site.url !== url)].slice(0, MAX_SITES)
}

type ImportAnswer = Awaited<ReturnType<Bridge['browserImportChromeBookmarks']>>

export function withImport(sites: SavedSite[], { ok, bookmarks, reason }: ImportAnswer, visitedAt: number) {
  if (!ok || bookmarks.length === 0)
    return { sites, note: reason === 'not_found' ? 'No Chrome bookmarks found' : 'Nothing new to import' }
  const all = new Map(sites.map(site => [site.url, site]))
  for (const { url, title, host } of bookmarks)
    if (!all.has(url)) all.set(url, { url, title: title || host, host, visitedAt })
  const kept = [...all.values()].slice(0, MAX_SITES)
  const added = kept.length - sites.length
  const whyNone = all.size > sites.length ? 'No room for more sites' : 'Already imported'
  return { sites: kept, note: added > 0 ? `Imported ${added}` : whyNone }
}
