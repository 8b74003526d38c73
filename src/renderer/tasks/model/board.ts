/** The tasks of all projects: reading them, accepting those that agents have certified, and filing a new one. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { createKeyedQueue } from '../../../lib/base/async/keyedQueue'
import { messageOf } from '../../../lib/base/errors'
import { numberOf } from '../../../lib/base/json/fields'
import { oneLine } from '../../../lib/base/text/plainText'
import { taskDisplayRef } from '../../../lib/tasks/taskDisplay'
import type { TaskProjection } from '../../../types'
import { toolErrorText } from '../../ui/plainErrorText'
import {
  type AutoAcceptNotice,
  type BoardEvent,
  type BoardState,
  EMPTY_BOARD,
  reduceBoard,
  type TaskBoardItem,
  type TaskBoardRow,
} from './boardState'
import type { ExecutionPolicy } from './policy'
import { readTaskRows } from './readTaskRows'

const LONGEST_TITLE = 120
const COUNTS = ['accepted', 'scanned', 'skipped', 'failed'] as const

export type UxFields = Parameters<Bridge['logTaskUxEvent']>[0]

export interface BoardNeeds {
  bridge: Bridge
  projects: () => readonly TaskBoardRow['project'][]
  policy: StoreApi<ExecutionPolicy>
  onProjectChanged: (projectId: string) => void
  now: () => number
}

export type TaskBoard = ReturnType<typeof createTaskBoard>

export function createTaskBoard({ bridge, projects, policy, onProjectChanged, now }: BoardNeeds) {
  const state = createStore<BoardState>(() => EMPTY_BOARD)
  const attempts = { refresh: 0, approval: 0, create: 0 }
  const createInTurn = createKeyedQueue()
  const dispatch = (event: BoardEvent) => state.setState(known => reduceBoard(known, event))
  const showError = (error: string) => dispatch({ type: 'errorChanged', error })
  const allPaths = () => state.getState().rows.map(({ project }) => project.path)

  function log(action: string, fields: UxFields = {}, item?: TaskBoardItem): void {
    const identity = item && {
      projectId: item.project.id,
      taskId: item.task.id,
      taskRef: taskDisplayRef(item.task),
    }
    // Nothing depends on the log.
    bridge.logTaskUxEvent({ action, ...identity, ...fields }).catch(() => {})
  }

  function takeProjection(projectId: string, projection: TaskProjection | undefined): void {
    if (projection) dispatch({ type: 'projectionReceived', projectId, projection })
  }

  /** Never rejects: a project that can't be read says so in its row. */
  async function refreshTaskBoard({ showLoading = false, skipAutoAccept = false } = {}): Promise<void> {
    const attempt = ++attempts.refresh
    const isLatest = () => attempt === attempts.refresh
    dispatch({ type: 'refreshStarted', attempt, showLoading })
    const rows = await readTaskRows(bridge, projects())
    if (isLatest()) {
      dispatch({ type: 'rowsReceived', rows })
      const notice = skipAutoAccept ? undefined : await autoAcceptCertifiedTasks(allPaths())
      if (notice?.accepted && isLatest()) await refreshTaskBoard({ skipAutoAccept: true })
    }
    // The latest attempt always ends the loading, or a quiet refresh would leave the mark for good.
    dispatch({ type: 'refreshFinished', attempt, clearLoading: isLatest() })
  }

  /** Answers a failed refresh as an error of its own: the change itself is made. */
  async function refreshAfter(projectId: string, change: string, options?: { skipAutoAccept: boolean }) {
    await refreshTaskBoard(options)
    const error = state.getState().rows.find(({ project }) => project.id === projectId)?.error
    if (error) showError(`${change}, but refresh failed: ${error}`)
    return error
  }

  async function autoAcceptCertifiedTasks(
    projectPaths: readonly (string | null | undefined)[],
    { force = false, announce = false, source = force ? 'manual' : 'auto' }: AutoAcceptOptions = {},
  ): Promise<AutoAcceptNotice | undefined> {
    if (!(force || policy.getState().autoApprove) || state.getState().approving) return undefined
    const paths = new Set(projectPaths.flatMap(path => path || []))
    if (paths.size === 0) return undefined

    const attempt = ++attempts.approval
    dispatch({ type: 'approvalStarted', attempt })
    const sums = { accepted: 0, scanned: 0, skipped: 0, failed: 0 }
    for (const projectPath of paths) {
      const answer = await bridge.autoAcceptCertified({ projectPath, acceptAll: true }).catch(() => undefined)
      if (!answer || answer.ok === false) sums.failed++
      else for (const count of COUNTS) sums[count] += numberOf(answer[count] ?? answer.summary?.[count]) ?? 0
    }
    const notice = { ...sums, updatedAt: now(), source }
    if (announce || notice.accepted > 0) dispatch({ type: 'approvalNotice', attempt, notice })
    dispatch({ type: 'approvalFinished', attempt })
    return notice
  }

  async function approveCertifiedNow(): Promise<void> {
    const notice = await autoAcceptCertifiedTasks(allPaths(), { force: true, announce: true })
    if (notice?.accepted) await refreshTaskBoard({ skipAutoAccept: true })
  }

  /** One after the other: a list is typed faster than it is saved. */
  const createTaskFromCapture = (capture: Capture) =>
    createInTurn('', async () => {
      if (capture.mayBegin()) await createTask(capture)
    })

  async function createTask({ project, text, tag: typedTag, onFailed }: Capture): Promise<void> {
    const { title, note } = splitCapture(text)
    if (!title || !project?.path) return
    const projectId = project.id
    const tag = typedTag.trim() || undefined
    const attempt = ++attempts.create
    dispatch({ type: 'createStarted', attempt })
    try {
      const answer = await bridge.createTask({
        projectPath: project.path,
        title,
        tag,
        note,
        actor: 'human',
      })
      if (answer.ok === false) throw new Error(answer.error)
      log('task_create_succeeded', {
        projectId,
        result: 'ok',
        taskId: answer.task_id ?? answer.task?.id ?? null,
        taskRef: answer.task ? taskDisplayRef(answer.task) : null,
        tag: tag ?? null,
      })
      onProjectChanged(projectId)
      takeProjection(projectId, answer.projection)
      await refreshAfter(projectId, 'Task created')
    } catch (failure) {
      const otherwise = 'Could not create the task. Try again.'
      log('task_create_failed', { projectId, result: 'error', error: messageOf(failure, otherwise) })
      showError(toolErrorText(failure, otherwise))
      onFailed()
    } finally {
      dispatch({ type: 'createFinished', attempt })
    }
  }

  return {
    state,
    dispatch,
    showError,
    log,
    takeProjection,
    refreshTaskBoard,
    refreshAfter,
    autoAcceptCertifiedTasks,
    approveCertifiedNow,
    createTaskFromCapture,
  }
}

interface AutoAcceptOptions {
  /** Even while the switch is off. */
  force?: boolean
  /** Even if nothing was accepted. */
  announce?: boolean
  source?: string
}

interface Capture {
  project: TaskBoardRow['project'] | undefined
  text: string
  tag: string
  /** Asked when its turn has come. A window that closes has put the idea back, and lives on for a moment. */
  mayBegin: () => boolean
  onFailed: () => void
}

/** What is too long for a title is kept whole as the task's first note. */
function splitCapture(text: string): { title: string; note?: string } {
  const idea = text.trim()
  return { title: oneLine(idea, LONGEST_TITLE), ...(idea.length > LONGEST_TITLE && { note: idea }) }
}
