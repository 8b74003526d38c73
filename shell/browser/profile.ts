/** The browser's profile folder: what has to lie in it, and be gone from it, before a browser starts there. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createConnection } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'

/** What the browser would otherwise offer on its own over the application's pages. */
const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
}

/** What a window shows until its page is there: a title and a colour, both given in the address. */
const EMPTY_PAGE = `<!doctype html><meta charset="utf-8"><style>:root { color-scheme: light dark }</style><script>
const look = new URLSearchParams(location.hash.slice(1))
document.title = look.get('title') || '\\u200b'
document.documentElement.style.background = look.get('color') || 'Canvas'
</script>`

/** How long a browser that lost its application may take to leave the folder. */
const PATIENCE_MS = 10_000

const preferencesIn = (folder: string) => join(folder, 'Default', 'Preferences')

/** Answers the address of the empty page. */
export function prepareProfile(folder: string): string {
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 })
  const preferences = preferencesIn(folder)
  if (!existsSync(preferences)) writeFileSync(preferences, JSON.stringify(PREFERENCES))
  const emptyPage = join(folder, 'empty.html')
  writeFileSync(emptyPage, EMPTY_PAGE)
  return pathToFileURL(emptyPage).href
}

/**
 * The switches with which the first window opens where the last one closed. The browser writes that down, but would
 * open every window in its own corner, at its own size, until somebody moves it.
 */
export function lastPlace(folder: string): string[] {
  try {
    const { browser } = JSON.parse(readFileSync(preferencesIn(folder), 'utf8'))
    const { left, top, right, bottom } = innermost(browser.app_window_placement)
    return [`--window-position=${left},${top}`, `--window-size=${right - left},${bottom - top}`]
  } catch {
    // Nothing was closed yet.
    return []
  }
}

type Edges = Record<'left' | 'top' | 'right' | 'bottom', number>
/** The browser takes the dots in a page's path for levels. */
type Placement = Edges | { [partOfPath: string]: Placement }

const innermost = (placement: Placement): Edges =>
  'left' in placement ? (placement as Edges) : innermost(Object.values(placement)[0]!)

/** A browser listens here for as long as it works on the folder, except on Windows. */
const lineTo = (folder: string) => join(folder, 'SingletonSocket')

export const mayBeInUse = (folder: string): boolean => existsSync(lineTo(folder))

/**
 * After a crash of the application its browser needs a moment to end. Started meanwhile, the next one would hand over
 * to it and leave.
 */
export async function earlierBrowserGone(folder: string): Promise<void> {
  const deadline = Date.now() + PATIENCE_MS
  while (Date.now() < deadline && (await listens(lineTo(folder)))) await sleep(30)
}

function listens(path: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = createConnection(path)
    socket.on('error', () => resolve(false))
    socket.on('connect', () => {
      socket.destroy()
      resolve(true)
    })
  })
}
