/**
 * Remembers over a reload, or a crash of the page, that a conversation may still be open at the backend. Each window
 * has its own session storage, and so asks only about its own conversation.
 */
import type { Finalization } from './finalization'

const KEY = 'tarquen:voice-unconfirmed:v1'

export function keepUnconfirmed({ status, beganAt }: Finalization): void {
  try {
    if (status === 'confirmed') sessionStorage.removeItem(KEY)
    else sessionStorage.setItem(KEY, String(beganAt))
  } catch {
    // The next page won't ask the backend.
  }
}

/** When the conversation began; 0 if there is none. */
export function unconfirmedBefore(): number {
  try {
    return Number(sessionStorage.getItem(KEY))
  } catch {
    return 0
  }
}
