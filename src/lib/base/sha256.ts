import { createHash } from 'node:crypto'

/** Of a text's UTF-8 bytes, in lower-case hex. */
export const sha256 = (text: string): string => createHash('sha256').update(text).digest('hex')
