/** A run in one sentence for the person: what happened and what happens next, never the machinery underneath. */
import { textOf } from '../../base/json/fields'
import { oneLine } from '../../base/text/plainText'
import { agentName } from '../../engines/engineFacts'
import { safeWorkPhrase } from './safeWorkPhrase'
import { withoutEndMarks, withoutTaskReference } from './sentences'

export interface FinishedWork {
  status: unknown
  target: unknown
  workerSummary?: unknown
  escalation?: unknown
  /** Whether anything durable changed. Older receipts don't say. */
  usefulChange?: unknown
}

export const memberWorkSummary = (work: FinishedWork): string =>
  safeWorkPhrase(work.escalation, 300) || statusSentence(work)

export const memberEscalationStory = (setAside: unknown, movedTo: unknown): string =>
  `Could not get ${storyTarget(setAside)} moving after three tries, so I set it aside and started on ${storyTarget(movedTo)} next.`

export function memberHelperIntro(engine: unknown, model?: unknown): string {
  const id = textOf(engine).toLowerCase()
  const isAntigravity = id === 'agy' || id === 'antigravity'
  const name = isAntigravity ? 'Antigravity' : agentName(id) || oneLine(textOf(engine), 40) || 'a helper'
  const modelName = oneLine(textOf(model), 60)
  return `Asked ${modelName ? `${name} (${modelName})` : name} for help with this step.`
}

function statusSentence({ status, target, workerSummary, usefulChange }: FinishedWork): string {
  const job = storyTarget(target)
  switch (textOf(status).toLowerCase()) {
    case 'operated': {
      if (usefulChange === false) return `Checked on ${job}; nothing new to change yet.`
      if (usefulChange !== true) return `Worked on ${job}.`
      const summary = safeWorkPhrase(workerSummary)
      return summary ? `Finished: ${summary}` : `Finished another piece of work on ${job}.`
    }
    case 'live_proof':
      return `Looked over ${job} and left everything as it was.`
    case 'timed_out':
      return `Ran out of time while working on ${job}; the next run picks up where this one stopped.`
    case 'budget_used':
      return `Used up what was left for today while working on ${job}; the next run picks up where this one stopped.`
    case 'stopped':
      return `Stopped early while working on ${job}.`
    case 'failed':
      return `Hit a problem while working on ${job} and saved what went wrong.`
    case 'needs_user':
      return 'Waiting for your answer before continuing.'
    case 'blocked':
      return 'Waiting for your go-ahead before starting real work.'
    default:
      return `Lined up the next piece of work on ${job}.`
  }
}

const storyTarget = (title: unknown): string =>
  withoutEndMarks(safeWorkPhrase(withoutTaskReference(oneLine(textOf(title), 180)), 180)) || 'the current job'
