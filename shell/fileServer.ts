/**
 * The loopback server behind the application's and the shell's address. Anybody on the machine can send it requests, so
 * it serves only two folders, which hold nothing of the person's.
 */
import { once } from 'node:events'
import { readFile, stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { basename, dirname, join, resolve, sep } from 'node:path'
import { APPLICATION_ORIGIN, EMPTY_PAGE, SHELL_ORIGIN } from './addresses'
import { hostManifest, MANIFEST_PATH } from './browser/hostApp'
import { hostDocument } from './browser/hostDocument'
import { mediaType } from './mediaType'
import { appPath } from './paths'

/** The content policy of every document and worker to which the application gives none of its own. */
const POLICY = [
  "default-src 'self'",
  "img-src 'self' data: blob:",
  "style-src 'self' 'unsafe-inline'",
  "frame-ancestors 'self'",
  "form-action 'none'",
].join('; ')

const hostFolder = join(appPath, 'shell', 'host')
const folders = new Map([[SHELL_ORIGIN, hostFolder]])
const loadedHosts = new Set<string>()
let port: Promise<number> | undefined

/** Serves the folder of this page as the application's files, and returns the page's address. */
export function servePage(file: string): string {
  folders.set(APPLICATION_ORIGIN, dirname(resolve(file)))
  return `${APPLICATION_ORIGIN}/${encodeURIComponent(basename(file))}`
}

export function fileServerPort(): Promise<number> {
  port ??= listen()
  return port
}

async function listen(): Promise<number> {
  const server = createServer((request, response) => {
    answer(request, response).catch(() => response.writeHead(404).end())
  })
  await once(server.listen(0, '127.0.0.1').unref(), 'listening')
  return (server.address() as AddressInfo).port
}

async function answer({ method, url, headers }: IncomingMessage, response: ServerResponse) {
  response.setHeader('Content-Security-Policy', POLICY)
  response.setHeader('X-Content-Type-Options', 'nosniff')
  if (method !== 'GET') return response.writeHead(405).end()
  const { origin, pathname, searchParams } = new URL(`http://${headers.host}${url}`)
  if (origin === SHELL_ORIGIN && pathname === MANIFEST_PATH)
    return response.writeHead(200, { 'Content-Type': mediaType(pathname) }).end(JSON.stringify(hostManifest))

  if (`${origin}${pathname}` === EMPTY_PAGE)
    return response.writeHead(200, { 'Content-Type': 'text/html' }).end()

  // If a host were reloaded, it would lose its views. So a second request gets no answer, and the window stops the
  // load.
  const host = origin === SHELL_ORIGIN && searchParams.get('host')
  if (host && loadedHosts.has(host)) return
  if (host) loadedHosts.add(host)
  if (origin === SHELL_ORIGIN && pathname === '/')
    return response
      .writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' })
      .end(hostDocument(searchParams).source)

  const file = fileAt(origin, pathname)
  const { mtimeMs, size } = await stat(file)
  const about = {
    'Content-Type': mediaType(file),
    // The build names these files after their content, so the next start needn't ask for them again.
    'Cache-Control': pathname.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    ETag: `"${mtimeMs}-${size}"`,
  }
  // As long as the browser keeps its copy of a file, it also keeps the compiled code.
  if (headers['if-none-match'] === about.ETag) return response.writeHead(304, about).end()
  const content = await readFile(file)
  return response.writeHead(200, about).end(content)
}

function fileAt(origin: string, pathname: string): string {
  const folder = folders.get(origin)
  if (folder && pathname === '/favicon.ico') return join(hostFolder, 'icon.png')
  const file = folder && join(folder, pathname === '/' ? 'index.html' : decodeURIComponent(pathname))
  if (!file?.startsWith(folder + sep)) throw new Error('No such file.')
  return file
}
