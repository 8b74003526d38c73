/** The next moves of a project, the most urgent first. No piece of work is offered twice under two names. */

import type { OrbSuggestion } from '../../../types'
import { pluralize } from '../../base/text/pluralize'
import type { OrbTask, ProjectFacts } from './projectFacts'
import { cleanTitle, normalizeForMatch, stripActionPrefixes, titlesOverlap } from './titles'

const MAX_SUGGESTIONS = 3

export function rankMoves(facts: ProjectFacts): OrbSuggestion[] {
  const { certified, failed, today, hasNow } = facts
  const moves: OrbSuggestion[] = []
  const usedTitles: string[] = []
  const isUnused = ({ title }: { title: string }) => !usedTitles.some(used => titlesOverlap(used, title))

  function offer(move: OrbSuggestion, about?: { title: string }): void {
    const label = normalizeForMatch(move.label)
    if (moves.some(other => other.id === move.id || normalizeForMatch(other.label) === label)) return
    moves.push(move)
    if (about) usedTitles.push(about.title)
  }

  const inReview = facts.review.find(task => !certified.includes(task))
  const [blocked, stale, doing] = [facts.blocked[0], facts.stale[0], facts.doing[0]]
  if (certified.length > 0) offer(acceptReviews(certified))
  if (inReview) offer(review(inReview), inReview)
  if (failed.length > 0) offer(unblockFailed(failed))
  if (blocked) offer(unstick(blocked), blocked)

  // Marked first, so that a chat about work in progress isn't offered as a move of its own.
  for (const task of [doing, stale]) if (task) usedTitles.push(task.title)
  if (stale) offer(finish(stale), stale)
  const warm = facts.warm.find(thread => isUnused(thread) && shortTitle(thread, 40).length >= 3)
  if (warm) offer(pickUp(warm), warm)
  if (doing && !(stale && titlesOverlap(stale.title, doing.title))) offer(keepGoing(doing), doing)

  if (today && hasNow && !facts.hasJournalToday) offer(logToday(today))
  for (const task of facts.backlog) {
    if (moves.length >= MAX_SUGGESTIONS) break
    if (isUnused(task) && shortTitle(task)) offer(start(task), task)
  }
  return [...moves, ...alwaysPossible(hasNow)].slice(0, MAX_SUGGESTIONS)
}

const shortTitle = ({ title }: { title: string }, max = 48) => cleanTitle(stripActionPrefixes(title), max)

const ledBy = (words: string, title: string, joint = ' ') =>
  title.toLowerCase().startsWith(words) ? title : `${words}${joint}${title}`

const oneSlice = (verb: string, { id, title }: OrbTask) =>
  `Run "nuvro task show ${id}" first. Then ${verb} one bounded slice of "${title}" and return proof with the files changed and exact verification command plus exit code.`

const acceptReviews = (tasks: OrbTask[]): OrbSuggestion => ({
  id: 'review:certified',
  label: `accept ${pluralize(tasks.length, 'review')}`,
  kind: 'review',
  reason: 'Certified proof is waiting on human acceptance.',
  side: tasks.length === 1 ? tasks[0]?.id || 'certified' : `${tasks.length} ready`,
  prompt: `Review the ${pluralize(tasks.length, 'agent-certified task')} waiting on human acceptance. Read the proof, accept only clear wins, and call out anything that needs revision.`,
})

const review = ({ id, title }: OrbTask): OrbSuggestion => ({
  id: `review:${id}`,
  label: ledBy('review', title, ': '),
  kind: 'review',
  reason: 'A task is waiting for judgment.',
  side: id || 'in review',
  prompt: `Task ${id} ("${title}") is waiting in review. Read its proof and diff, then tell me plainly: accept, or what exactly to fix.`,
})

const unblockFailed = (tasks: OrbTask[]): OrbSuggestion => ({
  id: 'unblock:failed-tasks',
  label: `unblock ${pluralize(tasks.length, 'failed task')}`,
  kind: 'unblock',
  reason: 'Failed tasks are blocking the queue.',
  side: tasks.length === 1 ? tasks[0]?.id || 'failed' : `${tasks.length} failed`,
  prompt: `There ${tasks.length === 1 ? 'is' : 'are'} ${pluralize(tasks.length, 'failed task')} in this project. Find the failures, group the blockers, and recommend the fastest unblock path before changing anything.`,
})

const unstick = (task: OrbTask): OrbSuggestion => ({
  id: `unstick:${task.id}`,
  label: `unstick: ${shortTitle(task)}`,
  kind: 'continue',
  reason: 'This task is marked blocked.',
  side: task.id || task.lane,
  prompt: oneSlice('unblock', task),
})

const finish = ({ id, title }: OrbTask): OrbSuggestion => ({
  id: `finish:${id}`,
  label: ledBy('finish', title),
  kind: 'finish',
  reason: 'This in-progress task has gone stale.',
  side: id || 'stalled',
  prompt: `Task ${id} ("${title}") is in progress and stale. Inspect its latest state, finish the smallest safe slice, and leave proof of what changed.`,
})

const pickUp = (thread: { id: string; title: string }): OrbSuggestion => ({
  id: `resume:${thread.id}`,
  label: `pick up ${shortTitle(thread, 40)}`,
  kind: 'resume',
  reason: 'This thread was active recently.',
  side: 'warm thread',
  prompt: `Pick the thread "${thread.title}" back up: read where it left off in this project and continue the work from there.`,
})

const keepGoing = ({ id, title }: OrbTask): OrbSuggestion => ({
  id: `continue:${id}`,
  label: ledBy('keep going on', title),
  kind: 'continue',
  reason: 'This task is already claimed.',
  side: id || 'claimed',
  prompt: `Task ${id} ("${title}") is claimed but not done. Check its current state and take the next concrete step.`,
})

const logToday = (today: string): OrbSuggestion => ({
  id: 'log-today',
  label: 'log what shipped',
  kind: 'log',
  reason: 'Today has no journal entry yet.',
  side: today,
  prompt: `Write a short ${today} journal entry for this project: what shipped, what is still open, and the next concrete move. Keep it factual and brief.`,
})

const start = (task: OrbTask): OrbSuggestion => ({
  id: `start:${task.id}`,
  label: `start: ${shortTitle(task)}`,
  kind: ['planned', 'plan', 'ready'].includes(task.status) ? 'continue' : 'plan',
  reason: 'Backlog work ready to begin.',
  side: task.lane,
  prompt: oneSlice('execute', task),
})

const alwaysPossible = (hasNow: boolean): OrbSuggestion[] => [
  {
    id: 'status',
    label: "what's moving",
    kind: 'digest',
    reason: 'Get the live team snapshot first.',
    side: 'instant',
    lane: 'instant',
    prompt: 'Give me a team status: who is working, the latest result, and what needs me.',
  },
  {
    id: 'plan-today',
    label: 'plan today',
    kind: 'plan',
    reason: hasNow ? "Use today's notes to pick the move." : 'Start from project context.',
    side: hasNow ? 'from now.md' : 'fresh',
    prompt: hasNow
      ? 'Read now.md and nuvro/TODO.md in this project, then give me a short plan for today: the one move that matters most, and two backups.'
      : 'Look at this project (README, nuvro/MAP.md if present) and propose a short plan for today: the one move that matters most, and two backups.',
  },
  {
    id: 'look-around',
    label: 'show me around',
    kind: 'plan',
    reason: 'Orientation is always one tap away.',
    side: 'orientation',
    prompt:
      'Read this project and tell me in plain words what it is, what state it is in, and the top three next moves.',
  },
]
