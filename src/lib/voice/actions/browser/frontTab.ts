/** The tab that is in front in the person's own browser. */
import { escapeAppleScriptString } from '../../../base/text/appleScript'
import type { Desktop } from '../desktop'
import { FRONT_PROCESS, systemEvents, tell } from '../mac/appleScript'
import { compactVoiceText, linesOf } from '../words'

const CHROME_FAMILY = ['google chrome', 'chrome', 'chromium', 'brave browser', 'microsoft edge']
const NEEDS_WINDOW = 'if not (exists front window) then error "No active browser window."'

const isSafari = (app: string) => app.toLowerCase() === 'safari'
export const isSupportedBrowser = (app: string): boolean =>
  isSafari(app) || CHROME_FAMILY.includes(app.toLowerCase())

export async function getVoiceBrowserStatus({ mac }: Desktop): Promise<{
  message: string
  observed: { frontApp: string; title?: string; url?: string }
}> {
  mac.require('Browser page status requires macOS.')
  const frontApp = await mac.script(systemEvents(`return name of ${FRONT_PROCESS}`), 3000)
  if (!isSupportedBrowser(frontApp))
    return {
      message: `You are in ${frontApp || 'the current app'}, not a supported browser tab.`,
      observed: { frontApp },
    }

  const script = isSafari(frontApp)
    ? tell(
        'Safari',
        'if not (exists front document) then error "No active Safari document."',
        'return (name of front document) & linefeed & (URL of front document)',
      )
    : tell(
        frontApp,
        NEEDS_WINDOW,
        'return (title of active tab of front window) & linefeed & (URL of active tab of front window)',
      )
  const lines = linesOf(await mac.script(script, 5000))
  // An empty title is trimmed away with its line.
  if (lines.length === 1 && URL.canParse(lines[0]!)) lines.unshift('')
  const [title, url] = [compactVoiceText(lines[0], 220), compactVoiceText(lines[1], 300)]
  const message = url
    ? `You are on ${title && `${title}: `}${url}`
    : 'I could not read the current browser page.'
  return { message, observed: { frontApp, title, url } }
}

/** Answers the text that the code ends in. Its line breaks travel as AppleScript's `\n`, so it needs no semicolons. */
export function runInFrontTab({ mac }: Desktop, browser: string, code: string): Promise<string> {
  const lines = code.split('\n').map(line => escapeAppleScriptString(line, 0))
  const literal = `"${lines.join('\\n')}"`
  const script = isSafari(browser)
    ? tell(
        'Safari',
        'if not (exists front window) then error "No active Safari window."',
        `return do JavaScript ${literal} in current tab of front window`,
      )
    : tell(browser, NEEDS_WINDOW, `return execute active tab of front window javascript ${literal}`)
  return mac.script(script, 5000)
}
