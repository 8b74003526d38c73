/** Reads a task's notes from the command-line tool's own database, to which the tool may be writing. */
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import { pathExistsAsync } from '../../../base/files/fileProbes'
import { type Fields, recordOf, textOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'

const GENERIC_WORDS = new Set(['app', 'nuvro', 'tarquen', 'project', 'repo', 'workspace'])

/** Null without a database, or if it lacks the task. Rejects if an existing database can't be read. */
export async function loadTaskFromDb(root: string, env: NodeJS.ProcessEnv, reference: string) {
  const file = env.NUVRO_TASKS_DB || join(env.HOME || homedir(), '.nuvro', 'tasks.db')
  if (!(await pathExistsAsync(file))) return null
  const { default: SQLite } = await import('better-sqlite3')
  const db = new SQLite(file, { readonly: true })
  try {
    const ids = db
      .prepare('SELECT id FROM tasks WHERE workspace_root = ? ORDER BY created_at, id')
      .pluck()
      .all(root)
      .map(String)
    const index = findTask(root, ids, reference)
    if (index < 0) return null
    const messages = db
      .prepare<[unknown], Fields>(
        "SELECT version, actor, payload, created_at FROM task_events WHERE task_id = ? AND event_type = 'message' ORDER BY version",
      )
      .all(ids[index])
      .map(({ payload, ...event }) => ({
        ...event,
        content: textOf(recordOf(jsonOf(textOf(payload))).content),
      }))
    return { display_id: taskDisplayRef(root, index), messages }
  } finally {
    db.close()
  }
}

/** The three letters in the numbers that the tool gives to a folder's tasks. */
export function workspaceRefPrefix(root: string): string {
  const words = basename(root)
    .toLowerCase()
    .match(/[a-z\d]+/g) ?? ['task']
  const word = (words.findLast(each => !GENERIC_WORDS.has(each)) ?? words.at(-1)!).toUpperCase()
  if (word.length <= 3) return word.padEnd(3, 'X')
  const consonants = word[0] + word.slice(1).replace(/[AEIOU]/g, '')
  return (consonants.length >= 3 ? consonants : word).slice(0, 3)
}

/** Finds a task by its number, or by the start of its id, such as its legacy reference. */
function findTask(root: string, ids: string[], reference: string): number {
  const wanted = normalizeTaskRef(reference)
  return ids.findIndex(
    (id, index) =>
      normalizeTaskRef(taskDisplayRef(root, index)) === wanted || normalizeTaskRef(id).startsWith(wanted),
  )
}

const taskDisplayRef = (root: string, index: number) => `${workspaceRefPrefix(root)}-${index + 1}`

const normalizeTaskRef = (reference: string) => reference.replace(/[^a-z\d]/gi, '').toUpperCase()
