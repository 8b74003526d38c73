import { useState, useSyncExternalStore } from 'react'
import { windowStorage } from '../../windowStorage'

/** Below this width the list lies over the chat instead of beside it. */
const NARROW = matchMedia('(width < 760px)')
const CLOSED_KEY = 'tarquen:sidebar-closed:v1'

export interface SidebarState {
  isNarrow: boolean
  isOpen: boolean
  setOpen: (isOpen: boolean) => void
}

/** In a wide window the list stays as the person left it; in a narrow one it comes when it is called. */
export function useSidebar(): SidebarState {
  const isNarrow = useSyncExternalStore(watchWidth, () => NARROW.matches)
  const [isClosed, setIsClosed] = useState(() => windowStorage.read(CLOSED_KEY) !== null)
  const [isCalled, setIsCalled] = useState(false)
  return {
    isNarrow,
    isOpen: isNarrow ? isCalled : !isClosed,
    setOpen(isOpen) {
      if (isNarrow) return setIsCalled(isOpen)
      setIsClosed(!isOpen)
      if (isOpen) windowStorage.remove(CLOSED_KEY)
      else windowStorage.write(CLOSED_KEY, '1')
    },
  }
}

function watchWidth(changed: () => void): () => void {
  NARROW.addEventListener('change', changed)
  return () => NARROW.removeEventListener('change', changed)
}
