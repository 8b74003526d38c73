/** How cards and work go, in few words. */

import { MINUTE_MS } from '../../../base/durations'
import { localDateFormat } from '../../../base/text/localFormat'
import type { FeedCard, FeedDiscussion, FeedDiscussionPick, FeedError, FeedWork } from '../records'
import { plainTeamWords } from './plainWords'

export const NOBODY_AWAKE = 'Nobody is awake. Wake a teammate to hear more'
const NOTHING_MORE = 'Nothing more right now'

export function relativeAge(time: string, now: number): string {
  const then = Date.parse(time)
  if (Number.isNaN(then)) return ''
  const seconds = Math.round((now - then) / 1000)
  const minutes = Math.round(seconds / 60)
  const hours = Math.round(minutes / 60)
  const days = Math.round(hours / 24)
  if (seconds < 45) return 'now'
  if (minutes < 60) return `${minutes}m`
  if (hours < 24) return `${hours}h`
  return days < 7 ? `${days}d` : shortDate(then, now)
}

const shortDate = localDateFormat({ month: 'short', day: 'numeric' })

export function workingLine(
  { run, needsDecision, lastFailure, attempt }: FeedCard,
  name: string,
  now: number,
): string | null {
  if (run?.status === 'queued')
    return run.position === 1
      ? 'You approved this. It starts next, when a teammate is free.'
      : 'You approved this. It starts when a teammate is free.'
  if (!run)
    return needsDecision && lastFailure && attempt > 1 ? 'This did not finish, so it is back with you.' : null
  const limit = Math.round(run.limitMinutes ?? 0)
  if (!run.startedAt || !limit) return `${name} is working on this.`
  const minutes = Math.max(0, Math.floor((now - Date.parse(run.startedAt)) / MINUTE_MS))
  return `${name} is working on this. ${minutes} of ${limit} minutes.`
}

export const workStatusLine = ({ status, message, progress }: FeedWork): string =>
  ({
    starting: 'Starting',
    waiting: message ?? 'Waiting to start',
    working: progress ?? 'Working on it',
    review: message ?? 'Finished. Waiting for your ok',
    done: 'Done',
    needs_you: message ?? 'Waits for you',
    failed: message ?? 'Did not start',
  })[status]

export const discussionLine = ({ status, message, round, roundsMax }: FeedDiscussion): string =>
  message ??
  {
    choosing: 'Choosing who should answer',
    asking: round > 1 && roundsMax ? `Asking the team, round ${round} of ${roundsMax}` : 'Asking the team',
    done: 'The team has answered',
    failed: 'The team could not answer',
    stopped: 'The discussion stopped',
  }[status]

export const pickLine = ({ status, error }: FeedDiscussionPick): string =>
  ({
    asking: 'Answering',
    waiting: 'Next',
    answered: '',
    failed: error ?? 'Could not answer',
    stopped: 'Stopped',
  })[status]

export const failureLine = ({
  unavailable,
  message,
}: Pick<FeedError, 'message'> & Partial<Pick<FeedError, 'unavailable' | 'code'>>): string =>
  unavailable
    ? 'That is not available in this project.'
    : plainTeamWords(message) || 'That did not work. Try again.'

const REST_LINES: [RegExp, string][] = [
  [/most allowed.*?resets ([^.]+)/is, 'Done for today. Back $1'],
  [/most allowed/i, 'Done for today'],
  [/nothing changed in the project/i, 'Nothing new since the team last looked'],
  [/in the last hour/i, 'The team has done enough for now'],
  [/no team member is on|nobody was asked|is off/i, NOBODY_AWAKE],
  [/saving battery/i, 'Paused to save battery'],
  [/asked again in (\d+) seconds/i, 'Just asked. Again in $1s'],
  [/already thinking/i, 'Still thinking'],
  [/dismissed or scrolled past/i, 'Resting after a few misses'],
  [/cannot run here/i, 'The model is not ready. Pick one in settings'],
]

/** Why asking the team brought nothing. */
export function restLine(reason: string | null): string {
  const words = reason?.trim() ?? ''
  for (const [pattern, line] of REST_LINES) {
    const found = pattern.exec(words)
    if (found) return found[0].replace(pattern, line)
  }
  return words && words.length <= 60 ? words : NOTHING_MORE
}
