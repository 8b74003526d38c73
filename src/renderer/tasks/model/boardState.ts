/** What the tasks board knows, and every way in which that changes. */
import { HOUR_MS } from '../../../lib/base/durations'
import { listOf, textOf } from '../../../lib/base/json/fields'
import { without } from '../../../lib/base/records'
import type { Project, TaskBoardLane, TaskProjection, TaskProjectionTask } from '../../../types'
import { laneForTask, taskMovedAt } from './lanes'

const TICKET_LIFE_MS = HOUR_MS

export interface TaskBoardRow {
  project: Pick<Project, 'id' | 'name' | 'path'>
  projection: TaskProjection | null
  error?: string
}

export interface TaskBoardItem {
  /** The review key. */
  key: string
  project: TaskBoardRow['project']
  task: TaskProjectionTask
  lane: TaskBoardLane
}

export interface AutoAcceptNotice {
  accepted: number
  scanned: number
  skipped: number
  failed: number
  updatedAt: number
  source: string
}

/** A review chat has been started, so the proof may be accepted. */
export interface ReviewTicket {
  createdAt: number
  schema: string | null
  taskVersion: number | null
}

/** What is being done to a task, or how that ended. */
export interface RowOperation {
  state: 'busy' | 'updated' | 'error'
  text: string
}

/** The records are by review key. */
export interface BoardState {
  rows: TaskBoardRow[]
  /** Newer than `rows`, until the next refresh. */
  overrides: Record<string, TaskProjectionTask>
  isLoading: boolean
  /** These hold the running attempt, or 0. */
  refreshing: number
  approving: number
  creating: number
  notice?: AutoAcceptNotice
  error: string
  operations: Record<string, RowOperation>
  /** Of a task that has left the lanes in view. */
  lastOutcome?: RowOperation
  tickets: Record<string, ReviewTicket>
  reviewErrors: Record<string, string>
  revisionNotes: Record<string, string>
}

export type BoardEvent =
  | { type: 'refreshStarted'; attempt: number; showLoading: boolean }
  | { type: 'rowsReceived'; rows: TaskBoardRow[] }
  | { type: 'refreshFinished'; attempt: number; clearLoading: boolean }
  | { type: 'projectionReceived'; projectId: string; projection: TaskProjection }
  | { type: 'taskReceived'; key: string; task: TaskProjectionTask }
  | { type: 'approvalStarted' | 'approvalFinished' | 'createStarted' | 'createFinished'; attempt: number }
  | { type: 'approvalNotice'; attempt: number; notice: AutoAcceptNotice }
  | { type: 'reviewReady'; key: string; ticket: ReviewTicket }
  | { type: 'reviewFailed'; key: string; message: string }
  | { type: 'reviewErrorCleared' | 'ticketDropped'; key: string }
  | { type: 'revisionNoteChanged'; key: string; note: string }
  | { type: 'operationChanged'; key: string; operation: RowOperation }
  | { type: 'errorChanged'; error: string }
  | { type: 'tasksCleared'; removedByProject: Map<string, Set<string>> }

export const EMPTY_BOARD: BoardState = {
  rows: [],
  overrides: {},
  isLoading: true,
  refreshing: 0,
  approving: 0,
  creating: 0,
  error: '',
  operations: {},
  tickets: {},
  reviewErrors: {},
  revisionNotes: {},
}

/** Answers what has changed. */
export function reduceBoard(state: BoardState, event: BoardEvent): Partial<BoardState> {
  switch (event.type) {
    case 'refreshStarted':
      return { refreshing: event.attempt, isLoading: state.isLoading || event.showLoading }
    case 'rowsReceived':
      return { rows: event.rows, overrides: {} }
    case 'refreshFinished':
      return {
        ...(state.refreshing === event.attempt && { refreshing: 0 }),
        ...(event.clearLoading && { isLoading: false }),
      }
    case 'projectionReceived': {
      const { projectId, projection } = event
      return {
        rows: state.rows.map(row =>
          row.project.id === projectId ? { project: row.project, projection } : row,
        ),
      }
    }
    case 'taskReceived':
      return { overrides: { ...state.overrides, [event.key]: event.task } }
    case 'approvalStarted':
      return { approving: event.attempt }
    case 'approvalNotice':
      return state.approving === event.attempt ? { notice: event.notice } : {}
    case 'approvalFinished':
      return state.approving === event.attempt ? { approving: 0 } : {}
    case 'createStarted':
      return { creating: event.attempt, error: '' }
    case 'createFinished':
      return state.creating === event.attempt ? { creating: 0 } : {}
    case 'reviewReady':
      return { tickets: { ...state.tickets, [event.key]: event.ticket } }
    case 'reviewFailed':
      return { reviewErrors: { ...state.reviewErrors, [event.key]: event.message } }
    case 'reviewErrorCleared':
      return { reviewErrors: without(state.reviewErrors, event.key) }
    case 'ticketDropped':
      return { tickets: without(state.tickets, event.key) }
    case 'revisionNoteChanged':
      return { revisionNotes: { ...state.revisionNotes, [event.key]: event.note } }
    case 'operationChanged':
      return {
        operations: { ...state.operations, [event.key]: event.operation },
        lastOutcome: event.operation,
      }
    case 'errorChanged':
      return { error: event.error }
    case 'tasksCleared':
      return { rows: state.rows.map(row => withoutTasks(row, event.removedByProject.get(row.project.id))) }
  }
}

function withoutTasks(row: TaskBoardRow, ids: Set<string> | undefined): TaskBoardRow {
  const { projection } = row
  if (!projection || !ids) return row
  return { ...row, projection: { ...projection, tasks: projection.tasks.filter(({ id }) => !ids.has(id)) } }
}

export const reviewKey = (projectId: string, taskId: string): string => `${projectId}:${taskId}`

/** The tasks moved last come first. */
export function boardItems({ rows, overrides }: Pick<BoardState, 'rows' | 'overrides'>): TaskBoardItem[] {
  const items = new Map<string, TaskBoardItem>()
  for (const { project, projection } of rows)
    for (const listed of listOf(projection?.tasks)) {
      if (!listed?.id) continue
      const key = reviewKey(project.id, listed.id)
      const task = overrides[key] ?? listed
      items.set(key, { key, project, task, lane: laneForTask(task) })
    }
  return [...items.values()].sort((one, other) => taskMovedAt(other.task) - taskMovedAt(one.task))
}

/** Notes don't end a ticket, as the review itself writes some. Handing work in or sending it back does. */
export function isFreshTicket(
  ticket: ReviewTicket | undefined,
  task: TaskProjectionTask,
  now: number,
): boolean {
  if (!ticket || now - ticket.createdAt > TICKET_LIFE_MS) return false
  return !listOf(task.events).some(
    ({ version, event_type }) =>
      version > (ticket.taskVersion ?? Infinity) && /^(completed|revis)/.test(textOf(event_type)),
  )
}
