/**
 * Detects outdated lists of accounts: requested before an account was connected or removed, older than one already
 * applied, or of another sign-in. Such a list never changes the saved copies.
 */

interface SessionRevision {
  /** Counts confirmed changes of accounts. */
  version: number
  /** Numbers of the last requested and the newest applied list. */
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

  /** Returns a test that no account has changed since. */
  function watchForChanges(): () => boolean {
    const session = ofSession()
    const { version } = session
    return () => ofSession() === session && session.version === version
  }

  return {
    watchForChanges,

    noteGoogleAccountMutation: () => void ofSession().version++,

    /** Called before a list is requested. */
    googleAccountRevision() {
      const session = ofSession()
      const read = ++session.read
      const isUnchanged = watchForChanges()
      const isCurrent = () => isUnchanged() && read >= session.applied
      return {
        isCurrent,
        /** Called with the list's answer: lists that were requested earlier are outdated now. */
        apply() {
          if (isCurrent()) session.applied = read
        },
      }
    },
  }
}
