export type ThemePreference = 'system' | 'light' | 'dark'

const DARK = '#0b0b0d'
const LIGHT = '#fffcf7'

export const themePreference = (value: unknown): ThemePreference =>
  value === 'light' || value === 'dark' ? value : 'system'

/** A window's colour before its page paints. The function tells whether the system is dark now. */
export function createWindowBackgroundForTheme(systemLooksDark: () => boolean) {
  return (preference?: unknown): string => {
    const theme = themePreference(preference)
    return theme === 'dark' || (theme === 'system' && systemLooksDark()) ? DARK : LIGHT
  }
}
