/** Which documents are on the web, as far as the windows have been told. */
import { recordOf, textOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { windowStorage } from '../../windowStorage'

const KEY = 'tarquen:md-published-docs'

export interface PublishedEntry {
  url: string
  analyticsUrl: string
  requireAuth: boolean
}

export function readPublishedEntry(path: string): PublishedEntry | undefined {
  const { url, analyticsUrl, requireAuth } = recordOf(entries()[path])
  if (typeof url !== 'string') return
  return { url, analyticsUrl: textOf(analyticsUrl), requireAuth: Boolean(requireAuth) }
}

export const writePublishedEntry = (path: string, entry: PublishedEntry | undefined): void =>
  windowStorage.write(KEY, JSON.stringify({ ...entries(), [path]: entry }))

export function movePublishedEntry(from: string, to: string): void {
  writePublishedEntry(to, readPublishedEntry(from))
  writePublishedEntry(from, undefined)
}

const entries = () => recordOf(jsonOf(windowStorage.read(KEY) ?? ''))
