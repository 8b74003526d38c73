import { constants } from 'node:fs'
import { open } from 'node:fs/promises'

/** Reads a plain file whole. Refuses a link, a pipe, one over the limit, and one that changes its size meanwhile. */
export async function guardedRead(
  path: string,
  maxBytes: number,
  refusal = 'Invalid file size or type.',
): Promise<Buffer> {
  const file = await open(path, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK)
  try {
    const stats = await file.stat()
    if (!stats.isFile() || stats.size > maxBytes) throw new Error(refusal)
    const bytes = Buffer.alloc(stats.size + 1)
    let length = 0
    while (length < bytes.length) {
      const { bytesRead } = await file.read(bytes, length, bytes.length - length, length)
      if (bytesRead === 0) break
      length += bytesRead
    }
    if (length === stats.size) return bytes.subarray(0, length)
    bytes.fill(0)
    throw new Error('File changed during import.')
  } finally {
    await file.close()
  }
}
