/** The tab that is in front in the person's own browser. */
import type { Desktop } from '../desktop'
import { FRONT_PROCESS, systemEvents } from '../mac/appleScript'
import { compactVoiceText, linesOf } from '../words'

const CHROME_FAMILY = ['google chrome', 'chrome', 'chromium', 'brave browser', 'microsoft edge']

export const isSafari = (app: string): boolean => app.toLowerCase() === 'safari'
export const isSupportedBrowser = (app: string): boolean =>
  isSafari(app) || CHROME_FAMILY.includes(app.toLowerCase())

/** The application in front. Two browsers may bear one name, ours among them, so scripts go to the process. */
export interface FrontApp {
  name: string
  pid: number
}

export async function frontAppOf({ mac, ownProcessIds }: Desktop): Promise<FrontApp> {
  const script = systemEvents(
    `set inFront to {unix id, name} of (${FRONT_PROCESS})`,
    'return (item 1 of inFront as text) & linefeed & item 2 of inFront',
  )
  const [id, name = ''] = linesOf(await mac.script(script, 3000))
  const pid = Number(id) || 0
  // Our own windows are no pages of the person's, though a browser draws them.
  return { name: ownProcessIds().includes(pid) ? 'Nuvro' : name, pid }
}

/**
 * Runs the body of a function in JavaScript for Automation, with the values that it names. It has the `browser` and its
 * `front` window, and fails in plain words when there is none.
 */
export function askBrowser(
  { mac }: Desktop,
  { name, pid }: FrontApp,
  body: string,
  values: Record<string, string> = {},
): Promise<string> {
  const script = `function run([${Object.keys(values)}]) {
  const browser = Application(${pid})
  if (browser.windows.length === 0) throw new Error('No active ${isSafari(name) ? 'Safari' : 'browser'} window.')
  const front = browser.windows[0]
  ${body}
}`
  return mac.javaScript([script], 'The browser did not answer.', ...Object.values(values))
}

export async function getVoiceBrowserStatus(desktop: Desktop): Promise<{
  message: string
  observed: { frontApp: string; title?: string; url?: string }
}> {
  const { frontApp, title, url } = (await readFrontTab(desktop)).front
  if (!isSupportedBrowser(frontApp))
    return {
      message: `You are in ${frontApp || 'the current app'}, not a supported browser tab.`,
      observed: { frontApp },
    }
  const message = url
    ? `You are on ${title && `${title}: `}${url}`
    : 'I could not read the current browser page.'
  return { message, observed: { frontApp, title, url } }
}

/** What every answer about the page begins with. Title and address are cut, and empty outside a supported browser. */
export type FrontPage = { frontApp: string; title: string; url: string }

export async function readFrontTab(
  desktop: Desktop,
): Promise<{ front: FrontPage; wholeUrl: string; browser: FrontApp }> {
  desktop.mac.require('Browser page status requires macOS.')
  const browser = await frontAppOf(desktop)
  const [title, url] = isSupportedBrowser(browser.name) ? await titleAndUrl(desktop, browser) : []
  const wholeUrl = tabAddress(url)
  return {
    front: {
      frontApp: browser.name,
      title: compactVoiceText(title, 220),
      url: compactVoiceText(wholeUrl, 300),
    },
    wholeUrl,
    browser,
  }
}

/** A new tab has no address, and Safari says so in words. */
export const tabAddress = (url = ''): string => (url === 'missing value' ? '' : url)

/** Returns the last value of `code`, as text. */
export const runInFrontTab = (desktop: Desktop, browser: FrontApp, code: string): Promise<string> =>
  askBrowser(
    desktop,
    browser,
    isSafari(browser.name)
      ? 'return browser.doJavaScript(code, { in: front.currentTab })'
      : 'return front.activeTab.execute({ javascript: code })',
    { code },
  )

async function titleAndUrl(desktop: Desktop, browser: FrontApp): Promise<string[]> {
  const [tab, title] = isSafari(browser.name) ? ['currentTab', 'name'] : ['activeTab', 'title']
  const lines = linesOf(
    await askBrowser(
      desktop,
      browser,
      `return [front.${tab}.${title}(), front.${tab}.url()].map(text => text || '').join('\\n')`,
    ),
  )
  // An empty title is trimmed away with its line.
  return lines.length === 1 && URL.canParse(lines[0]!) ? ['', ...lines] : lines
}
