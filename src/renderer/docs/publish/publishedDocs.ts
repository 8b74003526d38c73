/** Which documents are on the web, as far as the windows have been told. */
import { type Fields, recordOf, textOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { pageOf, withPageOf } from '../../../lib/docs/publish/pagesByOwner'
import { windowStorage } from '../../windowStorage'

const KEY = 'tarquen:md-published-docs'

export interface PublishedEntry {
  url: string
  analyticsUrl: string
  requireAuth: boolean
}

/** While nobody is signed in, `owner` is empty: the page published last. */
export function readPublishedEntry(path: string, owner: string): PublishedEntry | undefined {
  const record = recordOf(entries()[path])
  const { url, analyticsUrl, requireAuth } = owner ? pageOf(record, owner) : record
  if (typeof url !== 'string') return
  return { url, analyticsUrl: textOf(analyticsUrl), requireAuth: Boolean(requireAuth) }
}

export function writePublishedEntry(path: string, owner: string, entry: PublishedEntry | undefined): void {
  const record = withPageOf(recordOf(entries()[path]), owner, entry && { ...entry, owner })
  write({ ...entries(), [path]: record })
}

export function movePublishedEntry(from: string, to: string): void {
  const { [from]: moved, ...others } = entries()
  write({ ...others, [to]: moved })
}

const write = (changed: Fields) => windowStorage.write(KEY, JSON.stringify(changed))
const entries = () => recordOf(jsonOf(windowStorage.read(KEY) ?? ''))
