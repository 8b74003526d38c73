import { createReadStream } from 'node:fs'
import { buffer } from 'node:stream/consumers'

/** At most this many bytes, however large the file is. */
export const readFileStart = (path: string, bytes: number): Promise<Buffer> =>
  buffer(createReadStream(path, { end: bytes - 1 }))

export const readFilePrefix = async (path: string, bytes: number): Promise<string> =>
  String(await readFileStart(path, bytes))
