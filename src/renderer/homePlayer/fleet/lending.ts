/** A project's drafting tasks in one window. Outlives the settings, which may be closed during a draft. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import type { LocalFleetTaskView } from '../../../types'
import type { Workbench } from '../../frame'
import { keptScreens } from '../../integrations/keptScreens'
import { plainErrorText } from '../../ui/plainErrorText'

type Task = { taskId: string; title: string }

export interface TaskTexts {
  title: string
  description: string
}

interface LendingShown {
  /** The last view that could be read. */
  view?: LocalFleetTaskView
  /** Why the list couldn't be refreshed. */
  listError?: string
  action?: 'register' | 'create' | 'run' | 'reconcile' | 'release'
  /** The task that this window has started. */
  drafting?: Task
  actionError?: string
  /** Unsaved texts, which stay while the person looks at something else. */
  newTask?: TaskTexts
}

export type Lending = ReturnType<typeof createLending>

const lendings = keptScreens<Lending>()

/** Returns a project's lending for the signed-in person. */
export const lendingsOf = (workbench: Workbench) => (projectId: string) =>
  lendings(workbench)(projectId, () => createLending(workbench.bridge, projectId))

function createLending(bridge: Bridge, projectId: string) {
  const state = createStore<LendingShown>(() => ({}))
  let loads = 0

  async function refresh(): Promise<void> {
    const number = ++loads
    const view = await bridge.listLocalFleetTasks({ projectId }).catch(unavailable)
    if (number === loads)
      state.setState({ listError: view.error, ...(view.status !== 'unavailable' && { view }) })
  }

  /** One action at a time. Returns whether it succeeded. */
  async function act(
    action: LendingShown['action'],
    send: () => Promise<LocalFleetTaskView>,
    drafting?: Task,
  ) {
    if (state.getState().action) return false
    state.setState({ action, drafting, actionError: undefined })
    const answer = await send().catch(unavailable)
    // Shows this computer's saved state even if the list can't be fetched now.
    if (answer.deviceId) state.setState(({ view }) => ({ view: { ...answer, tasks: view?.tasks ?? [] } }))
    await refresh()
    state.setState({ action: undefined, drafting: undefined, actionError: errorOf(answer) })
    return answer.ok
  }

  return {
    state,
    refresh,
    register: () => act('register', () => bridge.registerLocalFleetDevice({ projectId })),
    /** Without `texts`, sends the unconfirmed task again. */
    create: (texts?: TaskTexts) => act('create', () => bridge.createLocalFleetTask({ projectId, ...texts })),
    run: (task: Task) => act('run', () => bridge.runLocalFleetTask({ projectId, taskId: task.taskId }), task),
    reconcile: (taskId: string) =>
      act('reconcile', () => bridge.reconcileLocalFleetTask({ projectId, taskId })),
    release: (taskId: string) => act('release', () => bridge.releaseLocalFleetTask({ projectId, taskId })),

    async stop(): Promise<void> {
      const { error } = await bridge.cancelLocalFleetTask({ projectId }).catch(unavailable)
      state.setState({ actionError: error })
    },
  }
}

/** For a full disk, the worker's own sentence would blame the cloud. */
const errorOf = ({ code, error }: LocalFleetTaskView) =>
  code === 'ENOSPC' ? 'The disk is full. Free some space and try again.' : error

const unavailable = (error: unknown): LocalFleetTaskView => ({
  ok: false,
  status: 'unavailable',
  tasks: [],
  error: plainErrorText(error, 'Cloud tasks could not be reached. Try again.'),
})
