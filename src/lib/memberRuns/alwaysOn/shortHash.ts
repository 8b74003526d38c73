import { createHash } from 'node:crypto'

/** Stored in members' records and receipts, and compared with later ones. */
export const shortHash = (text: string): string => createHash('sha1').update(text).digest('hex').slice(0, 16)
