/** The actions that don't change the page. */
import { trimmedTextOf } from '../../../base/json/fields'
import { clampInteger } from '../../../base/text/clampInteger'
import type { Action } from '../agentCall'
import { actionScript, literals } from '../page/scripts'
import { WAIT_POLL_MS } from '../pageDriver'

const WAIT_MS = 10_000
const WAIT_MIN_MS = 250
const WAIT_MAX_MS = 30_000
const SCREENSHOT_MAX_WIDTH = 1024
const CAPTURE_RETRY_MS = 120

export const read: Action = async call => call.read(call.page())

export const find: Action = async (call, args) => {
  const words = trimmedTextOf(args.text)
  if (!words) throw new Error('Say what words to look for.')
  return call.read(call.page(), words)
}

/** Ends as soon as one of the conditions holds. */
export const wait: Action = async (call, args) => {
  const text = trimmedTextOf(args.text).slice(0, 200)
  const selector = trimmedTextOf(args.selector).slice(0, 300)
  const inAddress = trimmedTextOf(args.url_contains).slice(0, 200)
  if (!text && !selector && !inAddress)
    throw new Error('Say what to wait for: text, selector, or url_contains.')
  const deadline =
    Date.now() + clampInteger(Number(args.timeout_ms) || WAIT_MS, WAIT_MIN_MS, WAIT_MAX_MS, WAIT_MS)
  const { driver } = call
  const page = call.page()
  const shows = () => driver.lookInPage(page, actionScript(`shows(${literals(selector, text)})`))

  for (;;) {
    if (page.isDestroyed() || page.isCrashed()) throw new Error('That tab is gone.')
    if (inAddress && page.getURL().includes(inAddress)) return call.read(page)
    if ((selector || text) && (await shows())) return call.read(page)
    const left = deadline - Date.now()
    if (left <= 0) throw new Error('Timed out waiting for the page.')
    await driver.sleep(Math.min(WAIT_POLL_MS, left))
  }
}

export const downloads: Action = async ({ panel }) => {
  if (!panel) throw new Error('Downloads are only available in the Nuvro window browser.')
  const lines = panel.downloads().map(({ id, fileName, state, receivedBytes, totalBytes }) => {
    const progress = totalBytes ? ` (${receivedBytes ?? 0}/${totalBytes} bytes)` : ''
    return `[${id}] ${fileName} — ${state}${progress}`
  })
  return {
    text: lines.length > 0 ? [`Downloads (${lines.length}):`, ...lines].join('\n') : 'No downloads yet.',
  }
}

export const screenshot: Action = async call => {
  const { driver, panel } = call
  const page = call.page()
  await panel?.waitVisible()
  const capture = () => driver.inTime(page, () => page.capturePage())
  // Capturing fails while the page has no frame ready.
  const whole = await capture()
    .catch(() => driver.sleep(CAPTURE_RETRY_MS).then(() => capture()))
    .catch(() => {
      throw new Error('The page could not be captured. Try again.')
    })
  const { width } = await whole.getSize()
  if (width === 0) throw new Error('The page has not drawn anything yet.')
  const picture = width > SCREENSHOT_MAX_WIDTH ? whole.resize({ width: SCREENSHOT_MAX_WIDTH }) : whole
  return { image: (await picture.toPNG()).toString('base64'), mimeType: 'image/png' }
}
