/** A small web site on loopback, for the in-app browser. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { APPLICATION_ORIGIN } from '../../shell/addresses'

const PAGES: Record<string, [title: string, body: string]> = {
  '/': [
    'Seed library',
    `<p>Borrow seeds in spring, and bring seeds back in autumn.</p>
    <ul>
      <li><a href="/beans">Broad beans</a></li>
      <li><a href="/kale" target="_blank">Kale, in a new tab</a></li>
      <li><a href="/catalogue.csv">Download the catalogue</a></li>
    </ul>
    <button onclick="navigator.geolocation.getCurrentPosition(
      () => (answer.value = 'Found you'),
      ({ code }) => (answer.value = code === 1 ? 'Not allowed' : 'Allowed, but no position'),
    )">Find a branch near me</button> <output id="answer"></output>`,
  ],
  '/beans': [
    'Broad beans',
    '<p>Sow in February. Sow deep, and sow again in March.</p><a href="/">All seeds</a>',
  ],
  '/kale': ['Kale', '<p>Frost makes it sweeter.</p><a href="/">All seeds</a>'],
  '/basket': [
    'Basket',
    `<form action="/kale" role="search"><input name="q" aria-label="Search" value="old"></form>
    <form action="/thanks" onsubmit="ordered = true; return false">
      <input aria-label="Street"> <input type="PASSWORD">
      <select aria-label="Colour"><option>Light blue<option>Blue</select>
      <label><input type="checkbox" aria-label="Gift"> Gift</label>
      <button><span onclick="">Place order</span></button>
    </form>
    <b onclick="" onmouseenter="this.textContent = 'Hovered'">Help</b>
    <button hidden>Unseen</button>
    <iframe srcdoc="<input aria-label='Note'><button onclick='this.textContent = \`Wrapped\`'>Wrap</button>"></iframe>
    <iframe sandbox srcdoc="<button>Pay</button>"></iframe>
    <div><template shadowrootmode="open"><button onclick="ordered = true">Buy</button></template></div>
    <script>var ordered = false</script>`,
  ],
  '/till': [
    'Till',
    `<form id="last" action="/next?state=${'a'.repeat(200)}"><input aria-label="Town"></form>
    <button form="last"><img alt="Buy now" width="24" height="24"></button>
    <input id="word" type="password" value="hunter2"> <button onclick="word.type = 'text'">Show</button>
    <input aria-label="Card" autocomplete="billing cc-number" value="4242">
    <a href="/inside">The application's own page</a>`,
  ],
  '/order': [
    'Order seeds',
    `<p><label>Name <input></label></p>
    <p><label>Packets <input type="number" min="1" value="1"></label></p>
    <p><label><input type="checkbox"> Newsletter</label></p>`,
  ],
  '/login': ['Members', '<form action="/"><input type="password"> <button>Sign in</button></form>'],
  '/club': [
    'Club',
    `<button onclick="window.open('/badge', 'badge', 'width=400')">Sign in</button>
    <script>onmessage = ({ data }) => { document.title = data }</script>`,
  ],
  '/badge': [
    'Badge',
    `<button style="position: fixed; inset: 0; width: 100%; height: 100%" onclick="opener.postMessage('Hello Ada', '*'); window.close()">
      Continue as Ada</button>`,
  ],
  '/index': [
    'Every seed',
    Array.from({ length: 2500 }, (_, at) => `<p>In stock: <a href="/beans">Seed ${at + 1}</a></p>`).join(''),
  ],
}

const STYLE = `body { max-width: 36rem; margin: 3rem auto; padding: 0 2rem; font: 17px/1.6 Georgia, serif; background: #f6f8f1 }
  h1, a { color: #2f5d34 }`

export async function startFakeSite({ port = 0 } = {}) {
  const server = createServer(({ url = '/' }, response) => {
    const [path = '/'] = url.split('?')
    if (path === '/catalogue.csv')
      return response
        .writeHead(200, { 'Content-Disposition': 'attachment; filename=catalogue.csv' })
        .end('Seed,Packets\nKale,12\n')
    if (path === '/inside') return response.writeHead(302, { Location: APPLICATION_ORIGIN }).end()
    const [title, body] = PAGES[path] ?? ['Not found', '<p>There is no such page.</p>']
    return response
      .writeHead(path in PAGES ? 200 : 404, { 'Content-Type': 'text/html; charset=utf-8' })
      .end(`<!doctype html><title>${title}</title><style>${STYLE}</style><h1>${title}</h1>${body}`)
  })
  await once(server.listen(port, '127.0.0.1'), 'listening')
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close(): void {
      server.close()
      server.closeAllConnections()
    },
  }
}
