import { type RefObject, useEffect } from 'react'
import type { Bridge } from '../../../../bridge/page'
import { useViewPlacement } from '../../ui/useViewPlacement'

/** Keeps the page's view over its area while it shows the web. Returns whether the view is hidden. */
export function usePagePlacement(
  bridge: Bridge,
  area: RefObject<HTMLElement | null>,
  showsWeb: boolean,
): boolean {
  const isCovered = useViewPlacement(area, bridge.browserSetBounds)
  const isVisible = showsWeb && !isCovered
  useEffect(() => void bridge.browserSetVisible(isVisible, true, true).catch(closing), [bridge, isVisible])
  useEffect(() => () => void bridge.browserSetVisible(false, false, false).catch(closing), [bridge])
  return isCovered
}

/** These calls fail only for a closing window. */
const closing = () => {}
