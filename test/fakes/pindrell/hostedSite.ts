/** Stands in for the site that shows a cloud project's board: only what our page script relies on, and no canvas. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

const PAGE = `<!doctype html><title>Whiteboard</title>
<style>:root { color-scheme: light dark; font: 14px system-ui; padding: 16px }</style>
<button id="folder">Folder</button> <button id="connect-pick">Connect</button>
<p class="pd-menu" onclick="this.textContent = 'Changed'">Another computer</p>
<h3></h3>
<script>
  const computer = JSON.parse(localStorage.getItem('pindrell-computer'))
  document.querySelector('h3').textContent = computer ? 'The board of ' + computer.workspace_id : 'No computer'
</script>`

export async function startHostedBoardSite() {
  const server = createServer((_, response) =>
    response.writeHead(200, { 'Content-Type': 'text/html' }).end(PAGE),
  )
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  return { url, env: { TARQUEN_WHITEBOARD_URL: url }, close: () => void server.close() }
}
