/** The board server, its canvas page and its shell client, as real programs in this folder. They need Python 3. */
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'

/** On a port that is free, so that it never meets the person's own board. */
export async function fakePindrell(resourceDir = dirname(fileURLToPath(import.meta.url))) {
  const probe = createServer().listen(0, '127.0.0.1')
  await once(probe, 'listening')
  const { port } = probe.address() as AddressInfo
  await once(probe.close(), 'close')
  return {
    resourceDir,
    port,
    env: { TARQUEN_WHITEBOARD_RESOURCES: resourceDir, TARQUEN_WHITEBOARD_PORT: String(port) },
  }
}
