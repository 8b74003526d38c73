import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { sharedApplication } from '../support/application'
import { answerQuestion } from '../support/person'

test('the page runs no foreign script, and hears but does not locate the person', async () => {
  const { page } = await sharedApplication()
  const document = await page.reload()
  const headers = await document!.headersArray()
  expect(headers.filter(({ name }) => /^content-security-policy$/i.test(name))).toHaveLength(1)
  const injected = `document.body.append(Object.assign(document.createElement('script'), { text: 'foreign = 1' }))`
  expect(await page.evaluate(`${injected}; typeof foreign`)).toBe('undefined')

  const states = `Promise.all(['microphone', 'geolocation'].map(async name =>
    (await navigator.permissions.query({ name })).state))`
  expect(await page.evaluate(states)).toEqual(['granted', 'denied'])
})

test('a script in a document reaches nobody, not even to say that it is open', async () => {
  const heard: string[] = []
  const [calls, web] = [createSocket('udp4'), createServer()]
  calls.on('message', () => heard.push('a call'))
  web.on('connection', () => heard.push('a connection'))
  onTestFinished(() => void [calls.close(), web.close()])
  await Promise.all([
    once(calls.bind(0, '127.0.0.1'), 'listening'),
    once(web.listen(0, '127.0.0.1'), 'listening'),
  ])
  const call = `try {
    const line = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${calls.address().port}' }] })
    line.createDataChannel('')
    line.createOffer().then(offer => line.setLocalDescription(offer))
  } catch {}`
  const inner = `<script>${call}; top.postMessage('tried', '*')</script>`
  const sandboxedHtml = `<link rel="preconnect" href="http://127.0.0.1:${(web.address() as AddressInfo).port}">
    <script>${call}</script><iframe sandbox="allow-scripts" srcdoc="${inner.replaceAll('"', '&quot;')}"></iframe>`

  const { page } = await sharedApplication()
  await page.evaluate(`new Promise(tried => {
    addEventListener('message', ({ data }) => data === 'tried' && tried())
    const frame = Object.assign(document.createElement('iframe'), { src: 'sandbox.html', sandbox: 'allow-scripts' })
    frame.onload = () => frame.contentWindow.postMessage(${JSON.stringify({ sandboxedHtml })}, '*')
    document.body.append(frame)
  })`)
  await page.waitForTimeout(1000)
  expect(heard).toEqual([])
  // The person's own conversations need it.
  expect(await page.evaluate('typeof RTCPeerConnection')).toBe('function')
})

test('what runs code waits for the person, in a window that no page can answer', async () => {
  const app = await sharedApplication()
  const ask = () => app.inPage(tarquen => tarquen.runMissionBlock({ prompt: 'tidy up' })).catch(String)

  const refused = ask()
  const question = await app.otherWindow('Allow Nuvro action?')
  await expect.poll(app.windows).toContain('Allow Nuvro action?')
  expect(await question.getByRole('button').allInnerTexts()).toEqual(['Allow once', 'Cancel'])
  expect(await question.locator(':focus').innerText()).toBe('Cancel')
  // The window is gone before the key is up again.
  await question.keyboard.press('Escape').catch(() => {})
  expect(await refused).toMatchObject({ ok: false, code: 'human_intent_required' })
  // Or the next question would be looked for in the window that is closing.
  await expect.poll(() => question.isClosed()).toBe(true)

  const allowed = ask()
  await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Allow once')
  expect(await allowed).not.toMatchObject({ code: 'human_intent_required' })
})

test('a page gets a ticket for what the person has allowed', async () => {
  const app = await sharedApplication()
  const wanted = { kind: 'autonomy-policy', scope: 'mission-run' } as const
  const answer = app.inPage((tarquen, wanted) => tarquen.createActionIntentTicket(wanted), wanted)
  const question = await app.otherWindow('Allow Nuvro action?')
  await question.getByText('Start this mission?').waitFor()
  await answerQuestion(question, 'Allow once')
  expect(await answer).toMatchObject({ ok: true, ticket: expect.any(String), ...wanted })
})

test('a frame in the page gets no answer, and a page that takes its place no bridge', async () => {
  const { page } = await sharedApplication()
  await page.evaluate(`new Promise(onload => {
    document.body.append(Object.assign(document.createElement('iframe'), { src: 'favicon.ico', onload }))
  })`)
  expect(await answersIn(page)).toEqual({ page: false, frame: 'Untrusted window.' })
  await page.goto('data:text/html,A foreign page')
  expect(await page.evaluate('typeof tarquen')).toBe('undefined')
})

/** What the page and its frame are answered when they get hold of the line of the application's own script. */
async function answersIn(page: Page): Promise<Record<string, unknown>> {
  const browser = await page.context().newCDPSession(page)
  const worlds: number[] = []
  browser.on('Runtime.executionContextCreated', ({ context }) => {
    if (context.name === 'application') worlds.push(context.id)
  })
  await browser.send('Runtime.enable')
  const expression = `new Promise((resolve, reject) => {
    const word = String(Math.random())
    notifyShell(JSON.stringify(['hello', word, location.origin]))
    const line = new WebSocket(pageStart.server + '/' + word)
    line.onopen = () => line.send(JSON.stringify(['invoke', 'tarquen:copy-text', [{ text: '' }], 1]))
    line.onmessage = ({ data }) => resolve([window === top ? 'page' : 'frame', JSON.parse(data)[2]])
    line.onclose = reject
  })`
  const answers = worlds.map(contextId =>
    browser.send('Runtime.evaluate', { contextId, expression, awaitPromise: true, returnByValue: true }),
  )
  return Object.fromEntries((await Promise.all(answers)).map(({ result }) => result.value))
}
