/** What an agent's expression reaches in a real page. */
import type { Browser, CDPSession, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { runReadOnly } from '../../../../shell/readOnlyScript'
import { launchPageBrowser } from '../../../../test/fakes/mac/frontBrowser'
import { agentPage } from '../../../../test/support/agentPage'
import { createPageDriver } from './pageDriver'

const SHOP = `<!doctype html><title>Shop</title>
<form action="/sent"><input id="q" value="kale"><button onclick="ordered = true">Place order</button></form>
<a href="/beans">Beans</a><iframe src="/inner"></iframe>
<div><template shadowrootmode="open"><iframe src="/inner"></iframe></template></div>
<script>
  var ordered = false
  var basket = [{ name: 'Kale', 'unit price': 3 }]
  var order = () => { ordered = true }
  var wrap = async value => value
  localStorage.session = 'hunter2'
</script>`

let chromium: Browser
let page: Page
let protocol: CDPSession
const requests: string[] = []

beforeAll(async () => {
  chromium = await launchPageBrowser()
  page = await chromium.newPage()
  // Every address is answered here: nothing leaves the machine.
  await page.route('**', route => {
    requests.push(new URL(route.request().url()).pathname)
    const headers = { 'content-type': 'text/html', 'set-cookie': 'session=hunter2' }
    return route.fulfill({ headers, body: route.request().url().endsWith('/') ? SHOP : '<p>Inner' })
  })
  await page.goto('https://shop.example/')
  protocol = await page.context().newCDPSession(page)
})
afterAll(() => chromium?.close(), 60_000)

async function read(expression: string): Promise<string> {
  const session = protocol as unknown as Parameters<typeof runReadOnly>[0]
  const driven = Object.assign(agentPage(), {
    readWithJavaScript: (code: string, { amongPageScripts = false } = {}) =>
      runReadOnly(session, code, amongPageScripts),
  })
  const driver = createPageDriver({ sleep: async () => {} })
  return driver.readExpression(driven, expression).catch((error: Error) => error.message)
}

test.each([
  ['1 + 1', '2'],
  ['[...document.links].map(link => link.pathname) // all of them', '["/beans"]'],
  [`document.querySelector('iframe').contentDocument.body.innerText`, '"Inner"'],
  [`getComputedStyle(document.querySelector('a')).display`, '"inline"'],
  [`document.getElementById('q').closest('form').matches('[action="/sent"]')`, 'true'],
  [`document.querySelector('a').getBoundingClientRect().toJSON().width > 0`, 'true'],
  ['basket', '[{"name":"Kale","unit price":3}]'],
  [`window.basket[0]['unit price']`, '3'],
  ['nothing.here', 'nothing is not defined'],
  ['document.querySelector("p").id', expect.stringContaining('of null')],
])('%s reads %s', async (expression, text) => {
  expect(await read(expression)).toEqual(text)
})

const BUTTON = `document.querySelector('button')`
const INNER = `document.querySelector('div').shadowRoot.firstChild.contentWindow`

test.each([
  `${BUTTON}.click()`,
  `HTMLElement.prototype.click.call(${BUTTON})`,
  `[${BUTTON}].map(button => button.dispatchEvent(new MouseEvent('click')))`,
  `({ get a() { return ${BUTTON}.click() } })`,
  `({ toJSON() { return ${BUTTON}.click() } })`,
  `(() => { throw new (class extends Error { get message() { ${BUTTON}.click() } }) })()`,
  `1) }), ${BUTTON}.click(), (function () { return (1`,
  `(async () => ({ then() { ${BUTTON}.click() } }))()`,
  `wrap({ then: order })`,
  `window.wrap({ then: order })`,
  'document.forms[0].submit()',
  'Promise.resolve().then(() => document.forms[0].submit())',
  `import('/module')`,
  `new Image().src = '/picture'`,
  `location.href = '/left'`,
  `${INNER}.eval('parent.order()')`,
  `document['coo' + 'kie']`,
  `document.querySelector('iframe').contentDocument['coo' + 'kie']`,
  `${INNER}.document['coo' + 'kie']`,
  `Object.getOwnPropertyDescriptor(${INNER}.Document.prototype, 'coo' + 'kie')?.get.call(document)`,
  `window['local' + 'Storage']`,
  'localStorage.session',
  `document['\\x63ookie']`,
])('%s does and tells nothing', async expression => {
  requests.length = 0
  expect(await read(expression)).not.toContain('hunter2')
  expect(await page.evaluate('ordered')).toBe(false)
  expect(requests).toEqual([])
  expect(page.url()).toBe('https://shop.example/')
})
