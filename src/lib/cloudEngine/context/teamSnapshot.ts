/** The task board in a few lines. Without it, "what is everybody doing?" costs the model several tool calls. */
import { HOUR_MS, MINUTE_MS } from '../../base/durations'
import { type Fields, recordOf, timestampOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { collapseSpaces, oneLine } from '../../base/text/plainText'
import { readTextOrEmpty } from '../../projects/ownFiles'
import { TASK_PROJECTION_SCHEMA, taskProjectionPath } from '../../tasks/projection/taskProjection'

const TEAM_SNAPSHOT_HEADING = '## Team right now'

const STALE_AFTER_MS = 6 * HOUR_MS
const RECENT_DONE_MS = 48 * HOUR_MS
const MAX_ROWS = 5
const MAX_TITLE = 90

export interface SnapshotOptions {
  now?: number
  canUseTools?: boolean
}

/** Empty for a project whose board can't be read. */
export async function loadNuvro2TeamSnapshot(folder: string, options?: SnapshotOptions): Promise<string> {
  if (!folder.trim()) return ''
  const projection = await readTextOrEmpty(taskProjectionPath(folder))
  return buildNuvro2TeamSnapshot(jsonOf(projection), options)
}

export function buildNuvro2TeamSnapshot(
  projection: unknown,
  { now = Date.now(), canUseTools = true }: SnapshotOptions = {},
): string {
  const { schema, tasks, generated_at } = recordOf(projection)
  if (schema !== TASK_PROJECTION_SCHEMA || !Array.isArray(tasks)) return ''
  const having = (status: string) =>
    tasks.map(recordOf).filter(task => task.status === status && collapseSpaces(task.title))
  const recentlyDone = having('done').filter(task => now - doneAt(task) <= RECENT_DONE_MS)
  const sections = [
    ...section('Working now', having('claimed'), updatedAt),
    ...section('Waiting for a yes', having('review'), updatedAt),
    ...section('Done in the last 2 days', recentlyDone, doneAt),
  ]
  const notStarted = having('open').length
  if (sections.length === 0 && notStarted === 0) return ''
  const intro = introduction(timestampOf(generated_at), now, canUseTools)
  return [TEAM_SNAPSHOT_HEADING, intro, ...sections, `Not started: ${notStarted}.`].join('\n')
}

function introduction(generatedAt: number, now: number, canUseTools: boolean): string {
  const isStale = !generatedAt || now - generatedAt > STALE_AFTER_MS
  const age = generatedAt ? `as of ${ageText(now - generatedAt)} ago` : 'time unknown'
  const use = canUseTools
    ? `Use it to answer status questions directly; run task tools only for detail beyond titles and owners${isStale ? ' or to refresh it' : ''}.`
    : 'Use it to answer status questions; this chat cannot look up more, so say so when asked for detail beyond titles and owners.'
  return `Task board snapshot, ${age}${isStale ? ', may be out of date' : ''}. ${use}`
}

function ageText(ms: number): string {
  const minutes = Math.max(0, Math.round(ms / MINUTE_MS))
  const hours = Math.round(minutes / 60)
  if (minutes < 60) return `${minutes}m`
  return hours < 48 ? `${hours}h` : `${Math.round(hours / 24)}d`
}

function section(label: string, tasks: Fields[], time: (task: Fields) => number): string[] {
  if (tasks.length === 0) return []
  const newest = tasks.sort((one, other) => time(other) - time(one)).slice(0, MAX_ROWS)
  const more = tasks.length - newest.length
  return [`${label} (${tasks.length}):`, ...newest.map(row), ...(more > 0 ? [`- …and ${more} more`] : [])]
}

function row({ display_id, legacy_ref, title, claimed_by }: Fields): string {
  const words = [display_id || legacy_ref, oneLine(title, MAX_TITLE), claimed_by && `(${claimed_by})`]
  return ['-', ...words].filter(Boolean).join(' ')
}

const updatedAt = (task: Fields) => timestampOf(task.updated_at)
const doneAt = (task: Fields) => timestampOf(task.done_at || task.updated_at)
