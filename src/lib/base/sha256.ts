import { createHash } from 'node:crypto'

/** Of bytes, or of a text's UTF-8 bytes, in lower-case hex. */
export const sha256 = (text: string | Uint8Array): string => createHash('sha256').update(text).digest('hex')
