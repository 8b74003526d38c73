/** What is in front of the person: the application and a browser's tab, never a page's text. */
import { runScript } from '../runScript'
import type { LaneContext } from '../session'

const SCREEN_REUSE_MS = 4000

export interface Screen {
  app: string
  tab_title?: string
  url?: string
}

/** Never fails. */
export type LookAtScreen = () => Promise<Screen | null>

const SCREEN_SCRIPT = `
const TABS = { 'Google Chrome': ['activeTab', 'title'], Safari: ['currentTab', 'name'] }

function act() {
  const front = systemEvents.applicationProcesses.whose({ frontmost: true })[0]
  const [name, shown] = [front.name(), []]
  if (isOurs(front.unixId())) return 'Nuvro'
  try {
    const [tab, title] = TABS[name]
    const current = Application(front.unixId()).windows[0][tab]
    shown.push(current[title](), current.url())
  } catch {
    // The application is no browser, or has no window.
  }
  return [name, ...shown.map(text => text || '')].join('\\n')
}`

/** A verdict and the answer to the same line share one look. */
export function createScreenReader(context: LaneContext): LookAtScreen {
  const { needs, timings, now } = context
  const capture =
    needs.captureScreen ??
    (() => runScript(context, SCREEN_SCRIPT, [], timings.screenLookMs).then(parseScreenOutput))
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
