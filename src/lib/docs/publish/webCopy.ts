/** The text behind a published page. Its owner can edit it on the web. */
import type { ApiJsonOptions } from '../../backend/apiJson'
import { type Fields, recordOf, textOf } from '../../base/json/fields'

export interface WebCopy {
  text: string
  updatedAt: string
}

/** Calls a route below the page's own. */
export type AskPage = (route: string, options: ApiJsonOptions) => Promise<unknown>

/** Undefined for a page that keeps no text. */
export async function readWebCopy(ask: AskPage): Promise<WebCopy | undefined> {
  const { source_md: text, updated_at } = recordOf(await ask('/source', { timeoutMs: 30_000 }))
  return typeof text === 'string' ? { text, updatedAt: textOf(updated_at) } : undefined
}

/** Newer than what this computer has last sent or pulled. */
export const isNewer = ({ updatedAt }: WebCopy, link: Fields): boolean =>
  Date.parse(updatedAt) > Date.parse(textOf(link.updatedAt))

export const pageRoute = (identity: string): string => `/api/apps/${encodeURIComponent(identity)}`

export const identityOf = (link: Fields): string => textOf(link.appId) || textOf(link.shareToken)
