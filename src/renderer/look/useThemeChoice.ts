import { useState } from 'react'
import { saveThemePreference } from './theme'
import { readThemePreference, type ThemePreference } from './themePreference'

const options: readonly { value: ThemePreference; label: string }[] = [
  { value: 'system', label: 'System' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
]

/** For a control with which the person chooses the theme. */
export function useThemeChoice() {
  const [value, setValue] = useState(readThemePreference)
  function onChange(preference: ThemePreference): void {
    saveThemePreference(preference)
    setValue(preference)
  }
  return { options, value, onChange }
}
