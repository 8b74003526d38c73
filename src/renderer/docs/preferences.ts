/** How the person likes documents shown, and where they were in each. */
import { recordOf } from '../../lib/base/json/fields'
import { jsonOf } from '../../lib/base/json/json'
import { windowStorage } from '../windowStorage'

const THEME_KEY = 'tarquen:md-doc-theme'
const EXPANDED_KEY = 'tarquen:md-overlay-expanded'
const SCROLL_KEY = 'tarquen:md-scroll-positions'
const LAST_DOC_KEY = 'tarquen:md-last-doc'
const MOST_SCROLL_POSITIONS = 60

/** Undefined until the person chooses: documents then look like the window. */
export type DocTheme = 'light' | 'dark' | undefined

export function readDocTheme(): DocTheme {
  const stored = windowStorage.read(THEME_KEY)
  if (stored === null) return undefined
  return stored === 'light' ? 'light' : 'dark'
}

export const writeDocTheme = (theme: DocTheme): void =>
  theme ? windowStorage.write(THEME_KEY, theme) : windowStorage.remove(THEME_KEY)

export const readExpanded = (): boolean => windowStorage.read(EXPANDED_KEY) === '1'
export const writeExpanded = (isExpanded: boolean): void =>
  windowStorage.write(EXPANDED_KEY, isExpanded ? '1' : '0')

export function readScrollPosition(path: string): number {
  const offset = scrollPositions()[path]
  return typeof offset === 'number' && offset > 0 ? offset : 0
}

export function writeScrollPosition(path: string, offset: number): void {
  const entries = Object.entries(scrollPositions()).filter(([other]) => other !== path)
  if (offset > 1) entries.push([path, Math.round(offset)])
  windowStorage.write(SCROLL_KEY, JSON.stringify(Object.fromEntries(entries.slice(-MOST_SCROLL_POSITIONS))))
}

export function moveScrollPosition(from: string, to: string): void {
  writeScrollPosition(to, readScrollPosition(from))
  writeScrollPosition(from, 0)
}

/** The session's storage is each window's own, and outlasts a reload. Without it the panel just stays closed. */
export const lastDocOfWindow = {
  read(): string {
    try {
      return sessionStorage.getItem(LAST_DOC_KEY) ?? ''
    } catch {
      return ''
    }
  },
  write(path: string): void {
    try {
      sessionStorage.setItem(LAST_DOC_KEY, path)
    } catch {}
  },
}

const scrollPositions = () => recordOf(jsonOf(windowStorage.read(SCROLL_KEY) ?? ''))
