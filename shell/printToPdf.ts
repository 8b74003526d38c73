/**
 * Prints a page or an HTML text as PDF. A headless browser does that, which runs only for this one job and runs no
 * scripts. The browser with the person's windows can print only some kinds of pages, so a snapshot of the page is
 * printed instead.
 */
import { spawn } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { pathToFileURL } from 'node:url'
import { findBrowser } from './browser/findBrowser'
import { connectProtocolPipe, type ProtocolPipe, type ProtocolSession } from './browser/protocolPipe'
import { browserSwitches } from './browser/switches'

export interface PrintToPDFOptions {
  pageSize?: keyof typeof INCHES
  printBackground?: boolean
  /** If true, a size in the page's own style has priority over `pageSize`. */
  preferCSSPageSize?: boolean
}

const INCHES = { A4: [8.27, 11.7], Letter: [8.5, 11] } as const
const PATIENCE_MS = 120_000

export async function printToPdf(page: ProtocolSession, options: PrintToPDFOptions): Promise<Buffer> {
  const { data: snapshot } = await page.send('Page.captureSnapshot', { format: 'mhtml' })
  return printFile('page.mhtml', snapshot, options)
}

export async function printFile(name: string, content: string, options: PrintToPDFOptions): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'nuvro-print-'))
  try {
    const file = join(folder, name)
    await writeFile(file, content)
    return await withBrowser(join(folder, 'profile'), browser => print(browser, file, options))
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function print(browser: ProtocolPipe, file: string, options: PrintToPDFOptions): Promise<Buffer> {
  const { pageSize = 'Letter', printBackground, preferCSSPageSize } = options
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  const page = browser.session(sessionId)
  await page.send('Page.enable')
  await page.send('Emulation.setScriptExecutionDisabled', { value: true })
  await page.send('Page.setLifecycleEventsEnabled', { enabled: true })
  const loaded = new Set<string | undefined>()
  let check = () => {}
  page.on('Page.lifecycleEvent', ({ name, loaderId }) => {
    if (name === 'load') loaded.add(loaderId)
    check()
  })
  const url = pathToFileURL(file).href
  // The file contains its pictures. Everything else that its markup refers to, on the web or among the person's files,
  // is blocked.
  page.on('Fetch.requestPaused', ({ requestId, request }) => {
    const answer =
      request.url === url
        ? page.send('Fetch.continueRequest', { requestId })
        : page.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
    answer.catch(() => {})
  })
  await page.send('Fetch.enable', {})
  const { loaderId, errorText } = await page.send('Page.navigate', { url })
  if (errorText) throw new Error(`The page could not be prepared for printing (${errorText}).`)
  await new Promise<void>(resolve => {
    check = () => loaded.has(loaderId) && resolve()
    check()
    // If the browser has ended, printing below fails with that error.
    void browser.closed.then(resolve)
  })
  const [paperWidth, paperHeight] = INCHES[pageSize]
  const settings = { paperWidth, paperHeight, printBackground, preferCSSPageSize }
  return Buffer.from((await page.send('Page.printToPDF', settings)).data, 'base64')
}

async function withBrowser<Result>(profile: string, work: (browser: ProtocolPipe) => Promise<Result>) {
  const program = findBrowser()
  if (!program) throw new Error('No browser was found to print with.')
  const switches = [
    ...browserSwitches({ platform: process.platform, runsAsRoot: process.getuid?.() === 0 }),
    `--user-data-dir=${profile}`,
    '--headless=new',
    '--remote-debugging-pipe',
    // This browser saves no secrets, and must not ask the person for access to the keychain.
    '--use-mock-keychain',
    '--password-store=basic',
  ]
  const child = spawn(program, switches, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    timeout: PATIENCE_MS,
    killSignal: 'SIGKILL',
  })
  const ended = new Promise(resolve => child.on('exit', resolve).on('error', resolve))
  const browser = connectProtocolPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  try {
    return await work(browser)
  } finally {
    // The browser may end before it answers.
    browser.send('Browser.close').catch(() => {})
    await ended
  }
}
