import { useEffect } from 'react'
import { returnFocus } from '../../ui/returnFocus'

/** When the pane beside the list closes, the list gets the focus, as keys act on it from then on. */
export const useListAfterwards = (): void => useEffect(() => focusList, [])

function focusList(): void {
  const list = document.querySelector<HTMLElement>('.integrations-inbox-rows')
  if (!list || document.activeElement !== document.body) return
  list.focus({ preventScroll: true })
  // In a small window, the open message covers the list.
  returnFocus()
}
