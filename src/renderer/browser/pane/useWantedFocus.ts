import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { Browser, BrowserState } from '../model/browser'

/**
 * Focuses a field and selects its text when the browser wants it. If it already has the focus, the person may be
 * typing.
 */
export function useWantedFocus(browser: Browser, name: BrowserState['wantedField']) {
  const field = useRef<HTMLInputElement>(null)
  const isWanted = useStore(browser.state, ({ wantedField }) => wantedField === name)
  useEffect(() => {
    if (!isWanted) return
    if (document.activeElement !== field.current) {
      field.current?.focus()
      field.current?.select()
    }
    browser.focusField(undefined)
  }, [browser, isWanted])
  return field
}
