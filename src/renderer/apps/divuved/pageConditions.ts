import { useSyncExternalStore } from 'react'

const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)')

const onMotionChange = listenerOf(reducedMotion, 'change')
const onVisibilityChange = listenerOf(document, 'visibilitychange')

export const useReducedMotion = (): boolean =>
  useSyncExternalStore(onMotionChange, () => reducedMotion.matches)

export const useIsPageVisible = (): boolean =>
  useSyncExternalStore(onVisibilityChange, () => !document.hidden)

function listenerOf(target: EventTarget, event: string) {
  return (changed: () => void) => {
    target.addEventListener(event, changed)
    return () => target.removeEventListener(event, changed)
  }
}
