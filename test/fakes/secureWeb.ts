/** Pages at any https address, served on loopback to a browser that is started to ask there and to believe it. */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer as createProxy, type RequestListener } from 'node:http'
import { createServer, type Server } from 'node:https'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { findBrowser } from '../../shell/browser/findBrowser'
import { temporaryFolder } from '../support/temporaryFolder'

/** Its certificate isn't trusted. */
export function untrustedServer(answer: RequestListener): Server {
  const folder = temporaryFolder()
  const certificate = 'req -x509 -newkey rsa:2048 -nodes -subj /CN=test -keyout key -out cert'
  execFileSync('openssl', certificate.split(' '), { cwd: folder, stdio: 'ignore' })
  const read = (name: string) => readFileSync(join(folder, name))
  return createServer({ key: read('key'), cert: read('cert') }, answer)
}

/** Answers the application's environment. */
export async function startSecureWeb(answer: RequestListener): Promise<Record<string, string>> {
  const folder = temporaryFolder()
  const sites = untrustedServer(answer)

  const proxy = createProxy((_request, response) => response.writeHead(502).end())
  proxy.on('connect', (_request, socket) => {
    socket.on('error', () => {}).write('HTTP/1.1 200 OK\r\n\r\n')
    sites.emit('connection', socket)
  })
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void proxy.close())

  const browser = join(folder, 'browser')
  const switches = `--proxy-server=127.0.0.1:${(proxy.address() as AddressInfo).port} --ignore-certificate-errors`
  writeFileSync(browser, `#!/bin/sh\nexec '${findBrowser()}' ${switches} "$@"\n`, { mode: 0o755 })
  return { TARQUEN_BROWSER_BIN: browser }
}
