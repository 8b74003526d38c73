import { type EndedSession, hasEnded, type ReplayState } from './replay'

export interface ChangedEnd {
  session: EndedSession
  /** The end that this one replaces. */
  earlier?: EndedSession['end']
}

/**
 * Reports the sessions that have ended since its last call, whoever recorded the end. The first call reports only those
 * that just ran out.
 */
export function createEndWatch(): (state: ReplayState) => ChangedEnd[] {
  let seen: Map<string, EndedSession> | undefined
  return ({ sessions, completed }) => {
    const before = seen
    const ended = sessions.filter(hasEnded)
    seen = new Map(ended.map(session => [session.id, session]))
    if (!before) return completed.map(session => ({ session }))
    return ended.flatMap(session => {
      const earlier = before.get(session.id)?.end
      return earlier && isSameEnd(earlier, session.end) ? [] : { session, earlier }
    })
  }
}

const isSameEnd = (a: EndedSession['end'], b: EndedSession['end']) =>
  a.at === b.at && a.record.status === b.record.status && !a.record.inferred === !b.record.inferred
