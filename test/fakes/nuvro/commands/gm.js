import { randomBytes } from 'node:crypto'
import { createServer } from 'node:http'
import { networkInterfaces } from 'node:os'
import { basename } from 'node:path'
import { option } from '../tool.js'

export const commands = {
  gm: () => console.log('Usage:\n  nuvro gm phone   the orb of this project, on a link'),
  'gm phone': servePhone,
}

/** Serves the project's orb until it is told to end. As the real one does, it prints an address for a phone if it finds one. */
function servePhone() {
  const key = randomBytes(32).toString('base64url')
  const name = basename(option('--workspace') ?? process.cwd())
  const server = createServer(({ url, headers }, response) => {
    if (url === `/?t=${key}`)
      return response.writeHead(200, { 'content-type': 'text/html' }).end(orbPage(name))
    const isOwner = headers['x-gm-token'] === key
    response.writeHead(isOwner ? 200 : 403, { 'content-type': 'application/json' })
    response.end(JSON.stringify(isOwner ? { workspace_name: name } : {}))
  })
  const outside = Object.values(networkInterfaces())
    .flat()
    .find(({ internal, family }) => !internal && family === 'IPv4')
  const host = process.env.FAKE_ORB_HOST ?? outside?.address ?? '127.0.0.1'
  server.listen(0, '127.0.0.1', () => console.log(`http://${host}:${server.address().port}/?t=${key}`))
}

const orbPage = name => `<!doctype html><meta charset="utf-8"><title>The orb's page</title>
<body style="display:grid;place-content:center;justify-items:center;height:100vh;margin:0;background:#111;color:#eee;font:16px system-ui">
<div style="width:180px;height:180px;border-radius:50%;background:radial-gradient(circle at 40% 35%,#ffb464,#7a2e12)"></div>
<h1 style="font-weight:300">The orb of ${name.replaceAll('<', '&lt;')}</h1>
<a style="color:#ffb464" href="https://example.org/orb">About the orb</a>`
