import { useEffect } from 'react'
import { returnFocus } from '../../ui/returnFocus'

/** What is open beside the list takes the focus with it when it closes. The keys act on the list from then on. */
export const useListAfterwards = (): void => useEffect(() => focusList, [])

function focusList(): void {
  const list = document.querySelector<HTMLElement>('.integrations-inbox-rows')
  if (!list || document.activeElement !== document.body) return
  list.focus({ preventScroll: true })
  // In a small window the list lies behind what is read.
  returnFocus()
}
