/** Light or dark: the person's choice or, where they leave it open, the operating system's. */
import { readThemePreference, storeThemePreference, type ThemePreference } from './themePreference'

export const THEME_APPLIED = 'tarquen:theme-applied'

/** Missing where the system can't say; the page is dark then. */
const systemIsDark: MediaQueryList | undefined = window.matchMedia?.('(prefers-color-scheme: dark)')

/** Answers whether the page is dark now. */
export function applyThemePreference(preference: ThemePreference = readThemePreference()): boolean {
  const isDark = preference === 'dark' || (preference === 'system' && (systemIsDark?.matches ?? true))
  const page = document.documentElement
  const theme = isDark ? 'dark' : 'light'
  page.classList.toggle('dark', isDark)
  page.style.colorScheme = theme
  page.dataset.theme = theme
  window.dispatchEvent(new Event(THEME_APPLIED))
  return isDark
}

/** Follows the operating system while the person leaves the choice to it. Returns what ends that. */
export function watchSystemTheme(): () => void {
  const follow = () => {
    if (readThemePreference() === 'system') applyThemePreference('system')
  }
  systemIsDark?.addEventListener('change', follow)
  return () => systemIsDark?.removeEventListener('change', follow)
}

/** The person has chosen. The main process paints the window's own ground to match. */
export function saveThemePreference(preference: ThemePreference): void {
  storeThemePreference(preference)
  applyThemePreference(preference)
  // A ground in the old colour shows only while the window is being resized.
  window.tarquen?.setThemePreference(preference).catch(() => {})
}
