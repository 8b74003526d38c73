/** How the loop reads a task of the projection. Any field may be missing. */
import { type Fields, firstText, listOf, recordOf, textOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { collapseSpaces } from '../../../base/text/plainText'

const REFERENCES = ['display_id', 'legacy_ref', 'id']

/** From a task, or from a command's answer with one. */
export const taskRefFrom = (value: Fields, fallback = ''): string =>
  firstText(isRecord(value.task) ? value.task : value, REFERENCES) || fallback

export function taskMatchesRef(task: Fields, reference: string): boolean {
  const wanted = reference.trim().toLowerCase()
  return wanted !== '' && REFERENCES.some(name => textOf(task[name]).trim().toLowerCase() === wanted)
}

export const taskOpen = (task: Fields): boolean =>
  !/\b(done|completed?|failed|cancell?ed|stopped|reviewed)\b/i.test(textOf(task.status))

export function taskAwaitingHuman(task: Fields): boolean {
  const approval = recordOf(task.review).approval_status || recordOf(task.metadata).approval_status
  return (
    /\b(review|approval|approving|pending)\b/i.test(textOf(task.status)) ||
    /^(pending|approving)$/i.test(textOf(approval))
  )
}

/** All texts of the task. */
export function taskText(task: Fields): string {
  const messages = listOf(task.messages).map(message => recordOf(message).content)
  const events = listOf(task.events)
    .map(recordOf)
    .map(({ type, message, proof }) => [type, message, proof].filter(Boolean).join(' '))
  const { title, status, objective, review, latest_event_type } = task
  return [title, status, objective, recordOf(review).proof, latest_event_type, ...messages, ...events]
    .filter(Boolean)
    .join('\n')
}

export function taskWithTitle(tasks: Fields[], title: string): Fields | undefined {
  const wanted = folded(title)
  return tasks.find(task => folded(textOf(task.title)) === wanted)
}

const folded = (title: string) => collapseSpaces(title).toLowerCase()
