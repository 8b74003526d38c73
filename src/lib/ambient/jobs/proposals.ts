/** Turns proposals of a model or the judge into jobs. */
import { randomUUID } from 'node:crypto'
import { numberOf, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { type DayState, jobsOfSession, type SavedJob } from '../service/day/dayState'
import type { Decision, Session } from '../service/session'
import { normalizeSpeakText, spokenText } from '../service/speechText'
import { isOutward } from './routing'

const MAX_DEEP_JOBS = 20

interface Occasion {
  state: DayState
  session: Session
  decision: Decision | undefined
  queuedAt: string
}

/** Undefined for a proposal without a title, for a job that the session has already, and beyond the limit. */
export function jobOfProposal(proposal: unknown, occasion: Occasion): SavedJob | undefined {
  const { state, session, decision, queuedAt } = occasion
  const proposed = recordOf(proposal)
  const [title, notes] = [trimmedTextOf(proposed.title).slice(0, 200), textOf(proposed.notes).slice(0, 1000)]
  const others = jobsOfSession(state, session.startedAt)
  if (!title || others.length >= MAX_DEEP_JOBS || others.some(other => keyOf(other.title) === keyOf(title)))
    return undefined

  const estimate = numberOf(proposed.estimateCredits)
  return {
    id: `night-job-${state.jobs.length + 1}`,
    title,
    notes,
    estimateCredits: estimate === null ? null : Math.round(Math.max(0, estimate) * 10) / 10,
    sessionAt: session.startedAt,
    status: isOutward({ title, notes }) ? 'needs_user' : 'queued',
    queuedAt,
    outcomeId: randomUUID(),
    line: decision?.line || spokenText(session.recentLines.at(-1) ?? '') || title,
    probability: decision?.p ?? null,
  }
}

/** Titles in other scripts are empty once normalized, but not all the same. */
const keyOf = (title: string) => normalizeSpeakText(title) || title
