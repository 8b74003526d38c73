/**
 * The file in which a project's tasks are read. It belongs to the product's command-line tool, which rewrites it
 * whole at any moment. This application writes it only where the tool has left none that can be read.
 */
import { dirname, join, resolve } from 'node:path'
import type { TaskProjection, TaskProjectionTask, TaskSurface } from '../../../types'
import { ifMissing } from '../../base/errors'
import { isRecord, jsonOf } from '../../base/json/json'
import {
  appendFileSync,
  mkdirSync,
  readFileSync,
  renameSync,
  writeFileAtomicSync,
} from '../../projects/ownFiles'

export const TASK_PROJECTION_SCHEMA = 'nuvro.task_projection.v1'

export const taskProjectionPath = (projectPath: string): string =>
  join(resolve(projectPath), '.nuvro/state/tasks.projection.json')

/** Where the events of all tasks are kept, one a line. */
export const taskEpisodesPath = (projectPath: string): string =>
  join(resolve(projectPath), '.nuvro/state/task_episodes.jsonl')

/** Null for a missing or senseless file. Fails when the file can't be read at the moment. */
function readTaskProjection(projectPath: string): TaskProjection | null {
  try {
    const projection = jsonOf(readFileSync(taskProjectionPath(projectPath), 'utf8'))
    return isTaskProjection(projection) ? projection : null
  } catch (error) {
    return ifMissing(error) ?? null
  }
}

/**
 * The project's projection; a missing one is written. Nothing in here waits, so no other write of this application can
 * come between reading and writing.
 */
export function ensureTaskProjection(projectPath: string, now = Date.now()): TaskProjection {
  const known = readTaskProjection(projectPath)
  if (known) return known
  const projection = emptyTaskProjection(projectPath, now)
  setAside(taskProjectionPath(projectPath), now)
  writeTaskProjection(projectPath, projection)
  appendFileSync(taskEpisodesPath(projectPath), '')
  return projection
}

export const emptyTaskProjection = (projectPath: string, now: number): TaskProjection => ({
  schema: TASK_PROJECTION_SCHEMA,
  generated_at: new Date(now).toISOString(),
  workspace_root: resolve(projectPath),
  surface: surfaceOf([]),
  tasks: [],
})

export function writeTaskProjection(projectPath: string, projection: TaskProjection): void {
  const file = taskProjectionPath(projectPath)
  mkdirSync(dirname(file), { recursive: true })
  writeFileAtomicSync(file, `${JSON.stringify(projection, null, 2)}\n`)
}

/** All tasks are shown; the limits are those of the tool's own short form. */
export const surfaceOf = (tasks: TaskProjectionTask[]): TaskSurface => ({
  compact: true,
  full_task_count: tasks.length,
  visible_task_count: tasks.length,
  hidden_done_count: 0,
  done_limit: 8,
  event_limit: 8,
  message_limit: 6,
  full_ledger_command: 'nuvro task events --all',
  done_count: tasks.filter(task => task?.status === 'done').length,
})

export const isTaskProjection = (value: unknown): value is TaskProjection =>
  isRecord(value) && value.schema === TASK_PROJECTION_SCHEMA && Array.isArray(value.tasks)

/** A file that isn't understood may be a later release's, or half written: its tasks must not be lost. */
function setAside(file: string, now: number) {
  try {
    renameSync(file, `${file}.unreadable-${now}`)
  } catch (error) {
    ifMissing(error)
  }
}
