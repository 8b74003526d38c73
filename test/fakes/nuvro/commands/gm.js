import { randomBytes } from 'node:crypto'
import { createServer } from 'node:http'
import { basename } from 'node:path'
import { option } from '../tool.js'

export const commands = {
  gm: () => console.log('Usage:\n  nuvro gm phone   the orb of this project, on a link'),
  'gm phone': servePhone,
}

/** Serves the project's orb until it is told to end. */
function servePhone() {
  const key = randomBytes(32).toString('base64url')
  const workspace = option('--workspace') ?? process.cwd()
  const server = createServer(({ url, headers }, response) => {
    const isOwner = headers['x-gm-token'] === key || url === `/?t=${key}`
    response.writeHead(isOwner ? 200 : 403, { 'content-type': 'application/json' })
    response.end(JSON.stringify(isOwner ? { workspace_name: basename(workspace) } : {}))
  })
  server.listen(0, '127.0.0.1', () => console.log(`http://127.0.0.1:${server.address().port}/?t=${key}`))
}
