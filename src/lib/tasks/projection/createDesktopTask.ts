import { randomInt } from 'node:crypto'
import { basename, resolve } from 'node:path'
import type { TaskProjection, TaskProjectionEvent, TaskProjectionTask } from '../../../types'
import { trimmedTextOf } from '../../base/json/fields'
import { appendJsonLinesSync } from '../../projects/ownFiles'
import {
  ensureTaskProjection,
  surfaceOf,
  TASK_PROJECTION_SCHEMA,
  taskEpisodesPath,
  taskProjectionPath,
  writeTaskProjection,
} from './taskProjection'

export interface NewTask {
  title: string
  tag?: string | null
  note?: string | null
  actor?: string | null
}

export type CreatedTask =
  | {
      ok: true
      action: 'created'
      task_id: string
      inserted: true
      projection_path: string
      task: TaskProjectionTask
      projection: TaskProjection
    }
  | { ok: false; error: string }

/** Adds a task where the command-line tool could not, so that nothing a person typed is lost. */
export function createDesktopTask(projectPath: string, wanted: NewTask, now = Date.now()): CreatedTask {
  const root = resolve(projectPath)
  const title = trimmedTextOf(wanted.title)
  if (!title) return { ok: false, error: 'title required' }

  const current = ensureTaskProjection(root, now)
  const task = taskOf({ ...wanted, title }, { root, now, others: current.tasks })
  const tasks = [task, ...current.tasks]
  const renewed = {
    schema: TASK_PROJECTION_SCHEMA,
    generated_at: new Date(now + 1).toISOString(),
    workspace_root: root,
    surface: surfaceOf(tasks),
    tasks,
  }
  // `renewed` comes first in the file, and also wins; the tool's other fields stay.
  const projection: TaskProjection = { ...renewed, ...current, ...renewed }
  writeTaskProjection(root, projection)
  for (const event of task.events) {
    appendJsonLinesSync(taskEpisodesPath(root), [{ ...event, workspace_root: root }])
  }
  return {
    ok: true,
    action: 'created',
    task_id: task.id,
    inserted: true,
    projection_path: taskProjectionPath(root),
    task,
    projection,
  }
}

interface Place {
  root: string
  now: number
  others: TaskProjectionTask[]
}

function taskOf({ title, ...wanted }: NewTask, { root, now, others }: Place): TaskProjectionTask {
  const actor = trimmedTextOf(wanted.actor) || 'human'
  const tag = trimmedTextOf(wanted.tag) || null
  const note = trimmedTextOf(wanted.note)
  const id = idAt(now)
  const event = (version: number, event_type: string, payload: object): TaskProjectionEvent => {
    const created_at = now + version - 1
    return {
      event_id: idAt(created_at + version),
      task_id: id,
      version,
      actor,
      event_type,
      payload: { ...payload },
      created_at,
    }
  }
  const events = [event(1, 'created', { title, tag })]
  if (note) events.push(event(2, 'message', { content: note }))
  const latest = events.at(-1)!
  return {
    id,
    display_id: nextDisplayId(root, others),
    legacy_ref: id.slice(0, 8),
    title,
    status: 'open',
    tag,
    workspace_root: root,
    claimed_by: null,
    created_at: now,
    updated_at: latest.created_at,
    done_at: null,
    metadata: { source: 'desktop' },
    current_version: latest.version,
    latest_event_type: latest.event_type,
    messages: note ? [{ version: 2, actor, content: note, created_at: latest.created_at }] : [],
    events,
  }
}

/** Such as MYA-11 in the folder my-app, after MYA-10. */
function nextDisplayId(root: string, others: TaskProjectionTask[]): string {
  const letters = basename(root).replace(/[^a-z\d]/gi, '')
  const prefix = letters ? letters.slice(0, 3).toUpperCase().padEnd(3, 'X') : 'TSK'
  const own = new RegExp(`^${prefix}-(\\d+)$`)
  const numbers = others.map(task => Number(own.exec(String(task?.display_id))?.[1] ?? 0))
  return `${prefix}-${Math.max(0, ...numbers) + 1}`
}

const idAt = (time: number) => `DTK${time.toString(36)}${randomInt(36 ** 8).toString(36)}`.toUpperCase()
