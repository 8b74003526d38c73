/**
 * Recognises a list of accounts that comes too late: one that was asked for before an account was connected or removed,
 * that a newer list has overtaken, or that belongs to another sign-in. Such a list never changes the saved copies.
 */

interface SessionRevision {
  /** Confirmed changes of accounts. */
  version: number
  /** Lists that were asked for, and the newest that was applied. */
  read: number
  applied: number
}

export type AccountRevisions = ReturnType<typeof createAccountRevisions>

export function createAccountRevisions(contextKey: () => string) {
  const googleAccountRevisionBySession = new Map<string, SessionRevision>()

  function ofSession(): SessionRevision {
    const known = googleAccountRevisionBySession.get(contextKey()) ?? { version: 0, read: 0, applied: 0 }
    googleAccountRevisionBySession.set(contextKey(), known)
    return known
  }

  /** Answers a test of whether no account has changed since. */
  function watchForChanges(): () => boolean {
    const session = ofSession()
    const { version } = session
    return () => ofSession() === session && session.version === version
  }

  return {
    watchForChanges,

    noteGoogleAccountMutation: () => void ofSession().version++,

    /** Comes before a list is asked for. */
    googleAccountRevision() {
      const session = ofSession()
      const read = ++session.read
      const isUnchanged = watchForChanges()
      const isCurrent = () => isUnchanged() && read >= session.applied
      return {
        isCurrent,
        /** Its answer is here, so the lists that were asked for earlier are out of date. */
        apply() {
          if (isCurrent()) session.applied = read
        },
      }
    },
  }
}
