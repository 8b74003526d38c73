import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { Browser, BrowserState } from '../model/browser'

/**
 * For a field that takes the focus, with its text selected, whenever the browser wants it there. Where the keyboard has
 * come first, somebody may be typing already.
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
