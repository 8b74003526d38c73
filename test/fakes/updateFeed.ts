/** An update feed on this computer, for the running test. */
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { create } from 'tar'
import { onTestFinished } from 'vitest'
import type { Release } from '../../src/lib/updates/client/feed'

export async function startUpdateFeed() {
  const files = new Map<string, string | Buffer>()
  const server = createServer(({ url = '' }, response) => {
    response.writeHead(files.has(url) ? 200 : 404).end(files.get(url))
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => server.close().closeAllConnections())

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Offers this folder as that version. `claims` is what the feed says of it instead of the truth. */
    async publish(folder: string, version: string, claims: Partial<Release> = {}, entries = ['.']) {
      const packed = await create({ cwd: folder, gzip: { level: 1 }, preservePaths: true }, entries).concat()
      const file = `nuvro-${version}.tgz`
      const sha256 = createHash('sha256').update(packed).digest('hex')
      files.set(`/${file}`, packed)
      files.set('/test.json', JSON.stringify({ version, file, size: packed.length, sha256, ...claims }))
    },
  }
}

/** Makes a folder a release that follows this feed. */
export function markAsRelease(folder: string, version: string): string {
  mkdirSync(join(folder, 'dist'), { recursive: true })
  writeFileSync(
    join(folder, 'package.json'),
    JSON.stringify({ productName: 'Nuvro', version, type: 'module' }),
  )
  writeFileSync(join(folder, 'app-update.yml'), 'channel: test\n')
  return folder
}
