/** The real tool keeps its tasks elsewhere and writes the projection for others to read. Here it is the store. */
import { randomUUID } from 'node:crypto'
import { args, fail, hasFlag, option, print, readJson, writeJson } from '../tool.js'

const PROJECTION = '.nuvro/state/tasks.projection.json'

export const commands = {
  'task new': newTask,
  'task list': listTasks,
  'task ls': listTasks,
  ...Object.fromEntries(
    ['page', 'show', 'current', 'queue', 'status', 'search'].map(verb => [`task ${verb}`, showTask]),
  ),
  'task claim': () =>
    changeTask(({ claimed_by }, actor) =>
      claimed_by && claimed_by !== actor
        ? fail(`the task is claimed by ${claimed_by}`)
        : { status: 'claimed', claimed_by: actor },
    ),
  'task release': () =>
    changeTask(({ claimed_by }, actor) =>
      claimed_by === actor
        ? { status: 'open', claimed_by: null }
        : fail(`the task is not claimed by ${actor}`),
    ),
  'task done': () =>
    changeTask(() => ({ status: hasFlag('--failed') ? 'failed' : 'done', done_at: Date.now() })),
}

function newTask() {
  const task = {
    id: randomUUID(),
    title: args[2],
    status: 'open',
    tag: option('--tag'),
    current_version: 1,
    messages: [],
    events: [],
  }
  save(task, [task, ...readTasks()])
}

function listTasks() {
  const tasks = readTasks()
  const listed = hasFlag('--all') ? tasks : tasks.filter(task => !isClosed(task))
  print({ ok: true, tasks: listed, projection: projectionOf(tasks) })
}

function showTask() {
  const tasks = readTasks()
  const task = tasks.find(({ id }) => id === args[2]) ?? tasks[0]
  print({ ok: true, task_id: task?.id ?? null, task: task ?? null, projection: projectionOf(tasks) })
}

function changeTask(change) {
  const tasks = readTasks()
  const task = tasks.find(({ id }) => id === args[2]) ?? fail(`no task ${args[2]}`)
  if (isClosed(task)) fail(`the task is ${task.status}`)
  const current_version = (task.current_version ?? 0) + 1
  Object.assign(task, change(task, option('--as') ?? 'human'), { current_version, updated_at: Date.now() })
  save(task, tasks)
}

function save(task, tasks) {
  const projection = projectionOf(tasks)
  writeJson(PROJECTION, projection)
  print({ ok: true, task_id: task.id, task, projection })
}

const readTasks = () => readJson(PROJECTION)?.tasks ?? []

const isClosed = ({ status }) => status === 'done' || status === 'failed'

function projectionOf(tasks) {
  const schema = 'nuvro.task_projection.v1'
  return { schema, generated_at: new Date().toISOString(), workspace_root: process.cwd(), tasks }
}
