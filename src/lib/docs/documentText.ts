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

/** A guess that is good enough to read by: UTF-16, of whose plain letters each has an empty byte, or else Western letters. */
function legibleText(bytes: Buffer): string {
  const isWide = bytes.includes(0)
  const isHighByteFirst = bytes[0] === 0 || bytes[0] === 0xfe
  return new TextDecoder(!isWide ? 'windows-1252' : isHighByteFirst ? 'utf-16be' : 'utf-16le').decode(bytes)
}
