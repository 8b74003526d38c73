import { get as httpsGet } from 'node:https'

export type FetchBytes = (url: URL, limits: { maxBytes: number; timeoutMs: number }) => Promise<Buffer>

/** One GET. A redirect is a failure, since it could lead to another host. */
export function fetchBytesHttps(
  url: URL,
  { maxBytes, timeoutMs }: Parameters<FetchBytes>[1],
  get = httpsGet,
): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const request = get(url, { headers: { Accept: 'image/*' }, timeout: timeoutMs }, response => {
      response.on('error', reject)
      if (response.statusCode !== 200) return giveUp(`status ${response.statusCode}`)
      if (Number(response.headers['content-length']) > maxBytes) return giveUp('too big')
      const chunks: Buffer[] = []
      let size = 0
      response.on('data', (chunk: Buffer) => {
        size += chunk.length
        if (size > maxBytes) giveUp('too big')
        else chunks.push(chunk)
      })
      response.on('end', () => resolve(Buffer.concat(chunks)))
    })
    request.on('error', reject).on('timeout', () => giveUp('timed out'))

    function giveUp(why: string): void {
      reject(new Error(why))
      request.destroy()
    }
  })
}
