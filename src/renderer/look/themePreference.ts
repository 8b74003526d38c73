import { windowStorage } from '../windowStorage'

export type ThemePreference = 'light' | 'dark' | 'system'

const KEY = 'tarquen:theme-preference:v1'

export function readThemePreference(): ThemePreference {
  const stored = windowStorage.read(KEY)
  return stored === 'light' || stored === 'dark' ? stored : 'system'
}

export const storeThemePreference = (preference: ThemePreference): void =>
  windowStorage.write(KEY, preference)
