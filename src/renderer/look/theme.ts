/** Light or dark: the person's choice, else the operating system's. */
import { readThemePreference, storeThemePreference, type ThemePreference } from './themePreference'

export const THEME_APPLIED = 'tarquen:theme-applied'

/** Undefined if the system can't tell; the page is dark then. */
const systemIsDark: MediaQueryList | undefined = window.matchMedia?.('(prefers-color-scheme: dark)')

/** Returns whether the page is dark now. */
export function applyThemePreference(preference: ThemePreference = readThemePreference()): boolean {
  const isDark = preference === 'dark' || (preference === 'system' && (systemIsDark?.matches ?? true))
  const page = document.documentElement
  const theme = isDark ? 'dark' : 'light'
  page.classList.toggle('dark', isDark)
  page.style.colorScheme = theme
  page.dataset.theme = theme
  window.dispatchEvent(new Event(THEME_APPLIED))
  // Only now, as a look may change the theme again at once, and the title bar would flicker.
  queueMicrotask(colourWindow)
  return isDark
}

/** The window's title bar, menus and questions look as its page does. If this fails, they keep their colours. */
function colourWindow(): void {
  const isDark = document.documentElement.classList.contains('dark')
  window.tarquen?.setThemePreference(isDark ? 'dark' : 'light').catch(() => {})
}

/** Follows the operating system while the person hasn't chosen. Returns the function that stops this. */
export function watchSystemTheme(): () => void {
  const follow = () => {
    if (readThemePreference() === 'system') applyThemePreference('system')
  }
  systemIsDark?.addEventListener('change', follow)
  return () => systemIsDark?.removeEventListener('change', follow)
}

/** Saves the person's choice. */
export function saveThemePreference(preference: ThemePreference): void {
  storeThemePreference(preference)
  applyThemePreference(preference)
}
