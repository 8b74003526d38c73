import { useEffect, useState, useSyncExternalStore } from 'react'
import { windowStorage } from '../../windowStorage'
import { clampSideWidth } from '../panels/horizontalFit'
import { useFitRail, useRailCollapsed } from '../panels/horizontalFitStore'
import { useWorkbench } from '../workbench/useWorkbench'

/** Below this width the list lies over the chat instead of beside it. */
const NARROW = matchMedia('(width < 760px)')
const CLOSED_KEY = 'tarquen:sidebar-closed:v1'
const WIDTH_KEY = 'tarquen:sidebar-width:v1'
const FIRST_WIDTH = 248

export interface SidebarState {
  /** There is no room beside the chat: the window is small, or panels have taken it. */
  isNarrow: boolean
  isOpen: boolean
  setOpen: (isOpen: boolean) => void
  width: number
  setWidth: (width: number) => void
}

/** Where there is room the list stays as the person left it; otherwise it comes when it is called. */
export function useSidebar(): SidebarState {
  const { navigation } = useWorkbench()
  const isSmall = useSyncExternalStore(watchWidth, () => NARROW.matches)
  const isNarrow = useRailCollapsed('sidebar') || isSmall
  const [isClosed, setIsClosed] = useState(() => windowStorage.read(CLOSED_KEY) !== null)
  const [isCalled, setIsCalled] = useState(false)
  const [width, setWidth] = useState(() =>
    clampSideWidth(Number(windowStorage.read(WIDTH_KEY)) || FIRST_WIDTH),
  )
  useFitRail('sidebar', !isNarrow && !isClosed, width)
  // Going somewhere closes the called list, and so does asking for what lies under it. A view that settles by itself
  // leaves no trace: it stays open.
  useEffect(
    () =>
      navigation.state.subscribe(({ back, forward, asked }, before) => {
        if ([back.at(-1), forward[0]].includes(before.place) || asked !== before.asked) setIsCalled(false)
      }),
    [navigation],
  )

  return {
    isNarrow,
    isOpen: isNarrow ? isCalled : !isClosed,
    setOpen(isOpen) {
      if (isNarrow) return setIsCalled(isOpen)
      setIsClosed(!isOpen)
      if (isOpen) windowStorage.remove(CLOSED_KEY)
      else windowStorage.write(CLOSED_KEY, '1')
    },
    width,
    setWidth(wanted) {
      const next = clampSideWidth(Math.round(wanted))
      setWidth(next)
      windowStorage.write(WIDTH_KEY, String(next))
    },
  }
}

function watchWidth(changed: () => void): () => void {
  NARROW.addEventListener('change', changed)
  return () => NARROW.removeEventListener('change', changed)
}
