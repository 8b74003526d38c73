/** One keep-working turn as a small experiment: the receipt's `always_on_learning`, and a row of the learning file. */
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { lineStart } from '../../base/text/plainText'
import { readJsonStrict, writeJsonAtomic } from '../../projects/ownFiles'
import { memberLoopFilePath } from '../loopFiles'

const MOST_TRIALS = 16

/** What a trial is about. The target counts only where there is nothing more lasting. */
export interface TrialScope {
  member: string
  goal_id: string | null
  inbox: string | null
  score_id: string | null
  target: string | null
}

/** What somebody else said of the member's work. */
export interface Review {
  id: string
  status: 'accepted' | 'discarded' | 'revise'
  at: string
  lesson: string
  proof: string
}

export interface MeasuredGain {
  metric: string
  before: number
  after: number
  approach: string
  receipt: string
}

export interface LearningTrial {
  scope: TrialScope
  target: string
  experiment_id: string | null
  receipt: string
  previous_receipt: string | null
  review: Review | null
  new_review: boolean
  task_ids: string[]
  approach: string
  outcome: 'no_change' | 'awaiting_verification' | 'timed_out' | 'measured_improvement' | 'rejected'
  evidence: string
  next_action: string
  last_measured_gain: MeasuredGain | null
}

/** Empty when there is none to read: the file is only an index, and the receipts hold every trial. */
export async function readLearningHistory(root: string, member: string): Promise<unknown[]> {
  const read = await readJsonStrict(memberLoopFilePath(root, member, 'learning'))
  return read.ok ? listOf(read.json) : []
}

/** Only for the holder of the member's lease. Fails when the file can't be written. */
export const saveLearningHistory = (root: string, member: string, history: unknown[]): Promise<void> =>
  writeJsonAtomic(memberLoopFilePath(root, member, 'learning'), history)

/** The newest first, and one for each scope. */
export const rememberTrial = (history: unknown[], trial: LearningTrial): unknown[] =>
  [trial, ...history.filter(earlier => !hasScope(earlier, trial.scope))].slice(0, MOST_TRIALS)

export function hasScope(trial: unknown, scope: TrialScope): boolean {
  const stored = recordOf(recordOf(trial).scope)
  return Object.entries(scope).every(([name, value]) => (stored[name] ?? null) === value)
}

export const clip = (value: unknown): string => lineStart(value, 400)

export const workItemIds = (text: string): string[] =>
  text.toUpperCase().match(/\b[A-Z][A-Z\d]*-\d+\b/g) ?? []

export const taskIdOf = (task: Fields): string => String(task.display_id || task.id || '')
