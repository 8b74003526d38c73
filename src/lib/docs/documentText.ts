import { isUtf8 } from 'node:buffer'
import { utf8Text } from '../base/files/utf8Text'

const NOT_UTF8 =
  'This document is not saved as UTF-8 text. It can be read here, but an edit would damage its letters. Save it as UTF-8 elsewhere to edit it.'

export interface DocumentText {
  content: string
  /** Why it can only be looked at. */
  readOnly?: string
}

/** What a reader gets. A text that is `readOnly` must never be written back. */
export function documentText(bytes: Buffer): DocumentText {
  const content = utf8Text(bytes)
  return content === undefined ? { content: legibleText(bytes), readOnly: NOT_UTF8 } : { content }
}

/** For whoever is about to change a document. Throws what the person is told. */
export function editableText(bytes: Buffer): string {
  const { content, readOnly } = documentText(bytes)
  if (readOnly) throw new Error(readOnly)
  return content
}

/** A guess that is good enough to read by. In UTF-16 each plain letter has an empty byte; in UTF-8 a few may have strayed in. */
function legibleText(bytes: Buffer): string {
  const fitsUtf8 = isUtf8(bytes)
  const isWide =
    bytes.includes(0) && (!fitsUtf8 || /^(\0[^\0]|[^\0]\0){2}/.test(bytes.toString('latin1', 0, 4)))
  const isHighByteFirst = bytes[0] === 0 || bytes[0] === 0xfe
  const encoding = isWide ? `utf-16${isHighByteFirst ? 'be' : 'le'}` : fitsUtf8 ? 'utf-8' : 'windows-1252'
  return new TextDecoder(encoding).decode(bytes)
}
