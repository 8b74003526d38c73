import { useSyncExternalStore } from 'react'
import { MINUTE_MS } from '../../lib/base/durations'
import { startPolling } from './usePoll'

const listeners = new Set<() => void>()
let seen = ''
let endPolling = () => {}

/**
 * The present day and the time zone. Whoever shows hours or days asks for it: then it is drawn anew at midnight, after
 * a flight and after a sleep.
 */
export const useLocalDay = (): string => useSyncExternalStore(subscribe, () => (seen ||= dayAndZone()))

const dayAndZone = () => `${new Date().toDateString()} ${Intl.DateTimeFormat().resolvedOptions().timeZone}`

function look(): void {
  const now = dayAndZone()
  if (now === seen) return
  seen = now
  for (const tell of listeners) tell()
}

/** However many ask, the clock is looked at once. */
function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  if (listeners.size === 1) {
    endPolling = startPolling(look, MINUTE_MS)
    look()
  }
  return () => {
    listeners.delete(listener)
    if (listeners.size === 0) endPolling()
  }
}
