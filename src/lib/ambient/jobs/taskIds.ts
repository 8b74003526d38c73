import type { Fields } from '../../base/json/fields'
import type { SavedJob } from '../service/day/dayState'

/** The ids that are set, as text: the tool writes some as numbers. */
export const idsOf = (...ids: unknown[]): string[] => ids.map(id => String(id ?? '').trim()).filter(Boolean)

/** A task has up to three ids. */
export const taskIdsOf = (task: Fields | null): string[] =>
  idsOf(task?.id, task?.display_id, task?.legacy_ref)

export const taskMatchesJob = (task: Fields | null, { taskId }: Pick<SavedJob, 'taskId'>): task is Fields =>
  taskIdsOf(task).includes(String(taskId))
