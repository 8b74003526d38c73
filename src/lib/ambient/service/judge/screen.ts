/** What is in front of the person: the application and a browser's tab, never a page's text. */
import { runScript } from '../runScript'
import type { LaneContext } from '../session'

const SCREEN_REUSE_MS = 4000
const SCREEN_TIMEOUT_MS = 2000

export interface Screen {
  app: string
  tab_title?: string
  url?: string
}

/** Never fails. */
export type LookAtScreen = () => Promise<Screen | null>

/** `run script` compiles late: naming a browser that isn't installed would make the system ask where it is. */
const SCREEN_SCRIPT = `tell application "System Events" to set frontApp to name of first application process whose frontmost is true
set shown to {"", ""}
try
  if frontApp is "Google Chrome" then
    set shown to run script "tell application \\"Google Chrome\\" to get {title, URL} of active tab of front window"
  else if frontApp is "Safari" then
    set shown to run script "tell application \\"Safari\\" to get {name, URL} of current tab of front window"
  end if
end try
if shown contains missing value then set shown to {"", ""}
return frontApp & linefeed & item 1 of shown & linefeed & item 2 of shown`

/** A verdict and the answer that follows from it share one look. */
export function createScreenReader(context: LaneContext): LookAtScreen {
  const { needs, now } = context
  const capture =
    needs.captureScreen ??
    (() => runScript(context, SCREEN_SCRIPT, [], SCREEN_TIMEOUT_MS).then(parseScreenOutput))
  let last: { atMs: number; screen: Promise<Screen | null> } | undefined
  return () => {
    if (!last || now() - last.atMs >= SCREEN_REUSE_MS)
      last = { atMs: now(), screen: capture().catch(() => null) }
    return last.screen
  }
}

export function formatScreenContext(screen: Screen | null): string {
  if (!screen?.app) return ''
  const { app, tab_title = '', url } = screen
  return `Frontmost app: ${app}${tab_title || url ? `, tab "${tab_title}"` : ''}${url ? ` (${url})` : ''}`
}

function parseScreenOutput(output: string): Screen | null {
  const [app, title, url] = output.split('\n').map(line => line.trim())
  if (!app) return null
  return {
    app: app.slice(0, 80),
    ...(title && { tab_title: title.slice(0, 200) }),
    ...(url && { url: url.slice(0, 300) }),
  }
}
