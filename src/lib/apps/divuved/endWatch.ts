import { type EndedSession, hasEnded, type ReplayState } from './replay'

export interface ChangedEnd {
  session: EndedSession
  /** The end that this one has replaced. */
  earlier?: EndedSession['end']
}

/** Tells which sessions have ended since its last look, whoever wrote the end. At the first, those that just ran out. */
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
