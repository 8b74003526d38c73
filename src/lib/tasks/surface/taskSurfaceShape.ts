/**
 * A projection holds every task with its whole history. A window gets the open work, what was done last and a short
 * feed, and is told in `surface` how much was left out.
 */
import type {
  TaskMessage,
  TaskProjection,
  TaskProjectionEvent,
  TaskProjectionStream,
  TaskProjectionTask,
  TaskProjectionTuskelEvent,
} from '../../../types'
import { listOf, recordOf, timestampOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { compactInlineText } from '../../base/text/plainText'

export const TASK_SURFACE_DONE_LIMIT = 8
const EVENT_LIMIT = 5
const MESSAGE_LIMIT = 6
const STREAM_TASK_LIMIT = 80
const FEED_LIMIT = 12

export const clipTaskSurfaceText = (value: unknown, max = 800): string =>
  compactInlineText(String(value ?? ''), max)

export function compactTaskProjectionForSurface(projection: TaskProjection): TaskProjection {
  const { streams, tuskel, surface } = projection
  const tasks = recordsIn(projection.tasks)
  const open = tasks.filter(({ status }) => status !== 'done')
  const done = tasks.filter(({ status }) => status === 'done')
  const lastDone = newest(
    done,
    TASK_SURFACE_DONE_LIMIT,
    task => task.done_at || task.updated_at || task.created_at,
  )
  return {
    ...projection,
    tasks: [...open, ...lastDone].map(compactTaskForSurface),
    ...(Array.isArray(streams) && { streams: recordsIn(streams).map(compactTaskStreamForSurface) }),
    tuskel: { ...recordOf(tuskel), feed: tuskelFeedForSurface(projection) },
    surface: {
      ...recordOf(surface),
      full_task_count: tasks.length,
      visible_task_count: open.length + lastDone.length,
      hidden_done_count: done.length - lastDone.length,
      done_limit: TASK_SURFACE_DONE_LIMIT,
    },
  }
}

const compactTaskForSurface = (task: TaskProjectionTask): TaskProjectionTask => ({
  ...task,
  events: recordsIn(listOf(task.events).slice(-EVENT_LIMIT)).map(compactTaskEventForSurface),
  messages: recordsIn(listOf(task.messages).slice(-MESSAGE_LIMIT)).map(compactTaskMessageForSurface),
})

function compactTaskEventForSurface(event: TaskProjectionEvent): TaskProjectionEvent {
  const { event_id, task_id, version, actor, event_type, created_at } = event
  return { event_id, task_id, version, actor: actor || null, event_type, created_at }
}

function compactTaskMessageForSurface({ version, actor, content, created_at }: TaskMessage): TaskMessage {
  return { version, actor: actor || null, content: clipTaskSurfaceText(content), created_at }
}

function compactTaskStreamForSurface(stream: TaskProjectionStream): TaskProjectionStream {
  const { objective, active_count, done_count, open_count, doing_count, blocked_count, review_count } = stream
  const ids = Array.isArray(stream.task_ids)
    ? stream.task_ids
    : recordsIn(stream.tasks).flatMap(({ id }) => id || [])
  const counts = { active_count, done_count, open_count, doing_count, blocked_count, review_count }
  return { objective, ...counts, task_ids: ids.slice(0, STREAM_TASK_LIMIT) }
}

/** The newest of the stored lines and of all tasks' events. Older events aren't turned into lines. */
function tuskelFeedForSurface({ tasks, tuskel }: TaskProjection): TaskProjectionTuskelEvent[] {
  const stored = recordsIn(tuskel?.feed).filter(line => line.task_id)
  const events = recordsIn(tasks)
    .filter(task => task.id)
    .flatMap(task => recordsIn(task.events).map(event => ({ task, event })))
  const lines = newest(events, FEED_LIMIT, ({ event }) => event.created_at).map(({ task, event }) =>
    feedLineOf(task, event),
  )
  return newest([...stored, ...lines], FEED_LIMIT, line => line.created_at)
}

function feedLineOf(task: TaskProjectionTask, event: TaskProjectionEvent): TaskProjectionTuskelEvent {
  const kind = tuskelKindForTaskEvent(event)
  return {
    task_id: task.id,
    task_title: clipTaskSurfaceText(task.title, 120),
    actor: event.actor || task.claimed_by || task.owner || null,
    kind,
    channel: task.tag || 'tasks',
    content: taskEventContentForSurface(event),
    created_at: event.created_at,
    metadata: { tuskel: { task_key: task.id, kind, status: task.status } },
  }
}

function tuskelKindForTaskEvent({ event_type }: TaskProjectionEvent) {
  if (event_type === 'claimed') return 'claim'
  return event_type === 'completed' || event_type === 'reviewed' ? 'result' : 'note'
}

function taskEventContentForSurface({ payload, event_type }: TaskProjectionEvent): string {
  const { content, proof, lesson, title } = recordOf(payload)
  return clipTaskSurfaceText(content || proof || lesson || title || event_type || 'event', 180)
}

/** Ties keep their order. */
function newest<Item>(items: Item[], limit: number, timeOf: (item: Item) => unknown): Item[] {
  return items
    .map(item => ({ item, time: timestampOf(timeOf(item)) }))
    .sort((one, other) => other.time - one.time)
    .slice(0, limit)
    .map(({ item }) => item)
}

const recordsIn = <Item>(list: Item[] | undefined): Item[] => listOf(list).filter(item => isRecord(item))
