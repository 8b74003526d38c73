/**
 * Remembers over a reload, or a crash of the page, that a conversation may still be open at the backend. The session's
 * storage is each window's own, so that none asks after the conversation of another.
 */
import type { Finalization } from './finalization'

const KEY = 'tarquen:voice-unconfirmed:v1'

export function keepUnconfirmed({ status, beganAt }: Finalization): void {
  try {
    if (status === 'confirmed') sessionStorage.removeItem(KEY)
    else sessionStorage.setItem(KEY, String(beganAt))
  } catch {
    // The next page doesn't ask then.
  }
}

/** When it began. */
export function unconfirmedBefore(): number {
  try {
    return Number(sessionStorage.getItem(KEY))
  } catch {
    return 0
  }
}
