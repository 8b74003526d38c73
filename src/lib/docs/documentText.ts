import { isUtf8 } from 'node:buffer'
import { utf8Text } from '../base/files/utf8Text'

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

/**
 * A guess at the encoding, good enough to read by. In UTF-16 each plain letter has an empty byte; UTF-8 may hold a few.
 */
function legibleText(bytes: Buffer): string {
  const fitsUtf8 = isUtf8(bytes)
  const isWide =
    bytes.includes(0) && (!fitsUtf8 || /^(\0[^\0]|[^\0]\0){2}/.test(bytes.toString('latin1', 0, 4)))
  const isHighByteFirst = bytes[0] === 0 || bytes[0] === 0xfe
  const encoding = isWide ? `utf-16${isHighByteFirst ? 'be' : 'le'}` : fitsUtf8 ? 'utf-8' : 'windows-1252'
  return new TextDecoder(encoding).decode(bytes)
}
