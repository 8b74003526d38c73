import type { Fields } from '../../base/json/fields'
import type { SavedJob } from '../service/day/dayState'

/** Those that are set, as text: the tool writes some ids as numbers. */
export const idsOf = (...ids: unknown[]): string[] => ids.map(id => String(id ?? '').trim()).filter(Boolean)

/** A task goes by up to three. */
export const taskIdsOf = (task: Fields | null): string[] =>
  idsOf(task?.id, task?.display_id, task?.legacy_ref)

export const taskMatchesJob = (task: Fields | null, { taskId }: Pick<SavedJob, 'taskId'>): task is Fields =>
  taskIdsOf(task).includes(String(taskId))
