/** What the screens of tasks and missions draw alike. */
import { hasText } from '../../lib/base/json/fields'
import type { TaskMessage } from '../../types'
import { withShortIds } from './model/taskLines'
import './tasks.css'

/** A row of a `tasks-facts` list. Nothing without a value. */
export const Fact = ({ label, value }: { label: string; value: unknown }) =>
  hasText(value) && (
    <>
      <dt>{label}</dt>
      <dd>{withShortIds(value)}</dd>
    </>
  )

export function TaskNotes({ notes, isClamped }: { notes: readonly TaskMessage[]; isClamped?: boolean }) {
  if (notes.length === 0) return <p className="tasks-none">No notes recorded.</p>
  return (
    <ol className="tasks-notes" data-clamped={isClamped || undefined}>
      {notes.map(({ actor, content }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: notes have no id, and no state
        <li key={index}>
          {hasText(actor) && <small>{actor}</small>}
          <p className="tasks-text">{withShortIds(content)}</p>
        </li>
      ))}
    </ol>
  )
}
