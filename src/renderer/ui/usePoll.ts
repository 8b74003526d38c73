import { useEffect } from 'react'
import { useStableCallback } from './useStableCallback'

/**
 * Calls a function again and again while the window is visible, and at once when it becomes visible again. The first
 * call is the caller's own.
 */
export function usePoll(operation: () => unknown, visibleMs: number, hiddenMs = 0): void {
  const latest = useStableCallback(operation)
  useEffect(() => startPolling(latest, visibleMs, hiddenMs), [latest, visibleMs, hiddenMs])
}

type VisiblePage = Pick<Document, 'visibilityState' | 'addEventListener' | 'removeEventListener'>

/** `usePoll` outside a component. A period of 0 means no calls. Returns what ends it. */
export function startPolling(
  operation: () => unknown,
  visibleMs: number,
  hiddenMs = 0,
  page: VisiblePage = document,
): () => void {
  let timer: ReturnType<typeof setInterval> | undefined
  const isVisible = () => page.visibilityState !== 'hidden'
  const schedule = () => {
    clearInterval(timer)
    const period = isVisible() ? visibleMs : hiddenMs
    timer = period > 0 ? setInterval(operation, period) : undefined
  }
  const visibilityChanged = () => {
    if (isVisible()) operation()
    schedule()
  }
  schedule()
  page.addEventListener('visibilitychange', visibilityChanged)
  return () => {
    clearInterval(timer)
    page.removeEventListener('visibilitychange', visibilityChanged)
  }
}
