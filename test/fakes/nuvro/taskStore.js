/** The real tool keeps its tasks elsewhere and writes the projection for others to read. Here it is the store. */
import { randomUUID } from 'node:crypto'
import { args, option, print, readJson, takeLock, writeJson } from './tool.js'

const PROJECTION = '.nuvro/state/tasks.projection.json'
const READS = ['list', 'ls', 'status', 'search', 'show', 'page', 'current', 'queue']

export const actor = () => option('--as') ?? 'human'

export const isClosed = ({ status }) => status === 'done' || status === 'failed'

/** With --json a refusal is an answer, too, with a code for programs. */
export function refuse(reason, error) {
  console.log(JSON.stringify({ ok: false, reason, error }))
  process.exit(1)
}

export function openTaskStore() {
  const unlock = READS.includes(args[1]) ? undefined : takeLock('.nuvro/tasks.lock')
  const tasks = readJson(PROJECTION)?.tasks ?? []

  const projection = () => ({
    schema: 'nuvro.task_projection.v1',
    generated_at: new Date().toISOString(),
    workspace_root: process.cwd(),
    tasks,
  })

  return {
    tasks,
    projection,

    /** The task that the command names. */
    named: () =>
      tasks.find(task => [task.id, task.display_id, task.legacy_ref].includes(args[2])) ??
      refuse('not_found', `no task ${args[2]}`),

    add(title, fields) {
      const task = {
        id: randomUUID(),
        title,
        status: 'open',
        created_at: Date.now(),
        messages: [],
        ...fields,
      }
      tasks.unshift(task)
      return record(task, 'created', { title })
    },

    /** Stores all changes, and prints the answer to them. */
    commit(answer) {
      writeJson(PROJECTION, projection())
      unlock?.()
      print({ ok: true, task_id: answer.task?.id, ...answer, projection: projection() })
    },
  }
}

/** Changes a task and adds the event that tells of it. */
export function record(task, event_type, payload, changes) {
  const version = (task.current_version ?? 0) + 1
  const entry = { version, actor: actor(), created_at: Date.now() }
  task.events = [
    ...(task.events ?? []),
    { event_id: randomUUID(), task_id: task.id, event_type, payload, ...entry },
  ]
  if (payload.content) task.messages = [...(task.messages ?? []), { content: payload.content, ...entry }]
  const latest = { current_version: version, latest_event_type: event_type, updated_at: entry.created_at }
  return Object.assign(task, changes, latest)
}
