/** Light or dark: the person's choice, or the operating system's. Kept in window storage, shown by the document. */

export type ThemePreference = 'light' | 'dark' | 'system'

const storageKey = 'tarquen:theme-preference:v1'
const systemIsDark = matchMedia('(prefers-color-scheme: dark)')

export function readThemePreference(): ThemePreference {
  const stored = localStorage.getItem(storageKey)
  return stored === 'light' || stored === 'dark' ? stored : 'system'
}

export function applyThemePreference(preference = readThemePreference()): void {
  const dark = preference === 'dark' || (preference === 'system' && systemIsDark.matches)
  const page = document.documentElement
  page.classList.toggle('dark', dark)
  page.dataset.theme = dark ? 'dark' : 'light'
  page.style.colorScheme = page.dataset.theme
}

/** Follows the operating system while the person leaves the choice to it. Returns what ends that. */
export function watchSystemTheme(): () => void {
  const follow = () => applyThemePreference()
  systemIsDark.addEventListener('change', follow)
  return () => systemIsDark.removeEventListener('change', follow)
}
