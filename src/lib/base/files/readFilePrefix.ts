import { createReadStream } from 'node:fs'
import { buffer } from 'node:stream/consumers'

/** The first bytes of a file as text. */
export const readFilePrefix = async (path: string, bytes: number): Promise<string> =>
  String(await buffer(createReadStream(path, { end: bytes - 1 })))
