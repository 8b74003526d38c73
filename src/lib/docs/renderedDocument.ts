/** What a window hands over to be published or exported: the document as one HTML text, and a name for it. */
import { hasText } from '../base/json/fields'

const LONGEST_HTML = 12_000_000
const LONGEST_NAME = 120

/** Throws what the person is told. */
export function checkRenderedHtml(html: unknown, whenBlank = 'no content'): void {
  if (!hasText(html)) throw new Error(whenBlank)
  if (html.length > LONGEST_HTML)
    throw new Error(
      'This doc is too big to export or publish. Large pictures are the usual cause, try smaller ones.',
    )
}

export const documentName = (suggestedName: unknown): string =>
  (hasText(suggestedName) ? suggestedName : '')
    .replace(/\.(?:md|markdown|mdown|mkd|mdx)$/i, '')
    .replace(/[\\/:*?"<>|\r\n]+/g, '-')
    .slice(0, LONGEST_NAME) || 'document'

export const signedOut = (error: string) => ({ ok: false, status: 'signed_out', error }) as const
