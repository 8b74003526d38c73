import { utf8Text } from '../base/files/utf8Text'
import { legibleText } from '../base/text/legibleText'

const NOT_UTF8 =
  'This document is not saved as UTF-8 text. It can be read here, but an edit would damage its letters. Save it as UTF-8 elsewhere to edit it.'

export interface DocumentText {
  content: string
  /** Why the text can't be edited. */
  readOnly?: string
}

/** What a reader gets. A text that is `readOnly` must never be written back. */
export function documentText(bytes: Buffer): DocumentText {
  const content = utf8Text(bytes)
  return content === undefined ? { content: legibleText(bytes), readOnly: NOT_UTF8 } : { content }
}

/** Throws the reason when the document can't be edited. */
export function editableText(bytes: Buffer): string {
  const { content, readOnly } = documentText(bytes)
  if (readOnly) throw new Error(readOnly)
  return content
}
