import { isUtf8 } from 'node:buffer'

/** A file's text. Nothing where writing it back would change other bytes than the edited ones: it has another encoding. */
export const utf8Text = (bytes: Buffer): string | undefined =>
  isUtf8(bytes) && !bytes.includes(0) ? bytes.toString() : undefined
