import { randomBytes } from 'node:crypto'
import { MINUTE_MS } from '../base/durations'

const NUVRO_LOGIN_TTL_MS = 10 * MINUTE_MS

/**
 * The one sign-in that this application has started in the browser. Only what answers it is accepted, so that nobody
 * can slip the person a sign-in of their own.
 */
export function createPendingLogin(now = Date.now) {
  let pending: { state: string; startedAt: number; waitingCode?: string } | undefined

  /** A pasted code has no state (null); it counts for the sign-in that is pending. */
  function checkNuvroLoginState(state: string | null): boolean {
    const age = pending ? now() - pending.startedAt : Number.NaN
    // A clock that was set back would keep the sign-in open for too long.
    if (!(age >= 0 && age < NUVRO_LOGIN_TTL_MS)) pending = undefined
    return !!pending && (state === null || state === pending.state)
  }

  return {
    /** Begins a sign-in in place of an earlier one. Answers its state. */
    start(): string {
      pending = { state: randomBytes(32).toString('base64url'), startedAt: now() }
      return pending.state
    },

    /** Ends the pending sign-in, or only the one with this state. */
    drop(state = pending?.state): void {
      if (state === pending?.state) pending = undefined
    },

    /** Keeps the code of a link until a window asks for it. False for a link that answers another sign-in. */
    accept({ code, state }: { code: string; state: string | null }): boolean {
      if (state === null || !checkNuvroLoginState(state)) return false
      pending!.waitingCode = code
      return true
    },

    takeWaitingCode(): string | null {
      if (!checkNuvroLoginState(null)) return null
      const { waitingCode = null } = pending!
      pending!.waitingCode = undefined
      return waitingCode
    },

    /** Uses the sign-in up and answers its state; null when this isn't the sign-in that is pending. */
    consume(state: string | null): string | null {
      if (!checkNuvroLoginState(state)) return null
      const own = pending!.state
      pending = undefined
      return own
    },
  }
}
