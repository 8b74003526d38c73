/** The tab that is in front in the person's own browser. */
import { escapeAppleScriptString } from '../../../base/text/appleScript'
import type { Desktop } from '../desktop'
import { FRONT_PROCESS, systemEvents, tell } from '../mac/appleScript'
import { compactVoiceText, linesOf } from '../words'

const CHROME_FAMILY = ['google chrome', 'chrome', 'chromium', 'brave browser', 'microsoft edge']

export const isSafari = (app: string): boolean => app.toLowerCase() === 'safari'
export const isSupportedBrowser = (app: string): boolean =>
  isSafari(app) || CHROME_FAMILY.includes(app.toLowerCase())

/** The script fails in plain words when the browser has no window. */
export function tellBrowser(browser: string, ...lines: string[]): string[] {
  const [app, name] = isSafari(browser) ? ['Safari', 'Safari'] : [browser, 'browser']
  return tell(app, `if not (exists front window) then error "No active ${name} window."`, ...lines)
}

export const frontAppName = ({ mac }: Desktop): Promise<string> =>
  mac.script(systemEvents(`return name of ${FRONT_PROCESS}`), 3000)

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

export async function readFrontTab(desktop: Desktop): Promise<{ front: FrontPage; wholeUrl: string }> {
  desktop.mac.require('Browser page status requires macOS.')
  const frontApp = await frontAppName(desktop)
  const [title, url] = isSupportedBrowser(frontApp) ? await titleAndUrl(desktop, frontApp) : []
  const wholeUrl = tabAddress(url)
  return {
    front: { frontApp, title: compactVoiceText(title, 220), url: compactVoiceText(wholeUrl, 300) },
    wholeUrl,
  }
}

/** A new tab has no address, and Safari says so in words. */
export const tabAddress = (url = ''): string => (url === 'missing value' ? '' : url)

/** Answers the text that the code ends in. Its line breaks travel as AppleScript's `\n`, so it needs no semicolons. */
export function runInFrontTab({ mac }: Desktop, browser: string, code: string): Promise<string> {
  const lines = code.split('\n').map(line => escapeAppleScriptString(line, 0))
  const literal = `"${lines.join('\\n')}"`
  const run = isSafari(browser)
    ? `do JavaScript ${literal} in current tab of front window`
    : `execute active tab of front window javascript ${literal}`
  return mac.script(tellBrowser(browser, `return ${run}`), 5000)
}

async function titleAndUrl({ mac }: Desktop, browser: string): Promise<string[]> {
  const script = isSafari(browser)
    ? tell(
        'Safari',
        'if not (exists front document) then error "No active Safari document."',
        'return (name of front document) & linefeed & (URL of front document)',
      )
    : tellBrowser(
        browser,
        'return (title of active tab of front window) & linefeed & (URL of active tab of front window)',
      )
  const lines = linesOf(await mac.script(script, 5000))
  // An empty title is trimmed away with its line.
  return lines.length === 1 && URL.canParse(lines[0]!) ? ['', ...lines] : lines
}
