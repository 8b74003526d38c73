export type ThemePreference = 'system' | 'light' | 'dark'

const DARK = '#0b0b0d'
const LIGHT = '#fffcf7'

export const themePreference = (value: unknown): ThemePreference =>
  value === 'light' || value === 'dark' ? value : 'system'

/** The colour a window has before its page paints. The probe tells whether the system looks dark right now. */
export function createWindowBackgroundForTheme(systemLooksDark: () => boolean) {
  return (preference?: unknown): string => {
    const theme = themePreference(preference)
    return theme === 'dark' || (theme === 'system' && systemLooksDark()) ? DARK : LIGHT
  }
}
