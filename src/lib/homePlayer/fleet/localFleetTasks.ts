/**
 * This computer as a worker for the draft tasks of a business. Requests that must happen only once are saved before
 * they are sent, and repeated only when the person asks. Every operation returns a view; none throws.
 */
import type { LocalFleetTaskView } from '../../../types'
import type { FleetNeeds } from './needs'
import { create, list } from './offeredTasks'
import { loadIdentity, type Operation, openOperation } from './operation'
import { register } from './register'
import { type ActiveRun, cancel, run } from './run'
import { reconcile, release } from './settle'
import { failureOf, refusalOf } from './views'

export interface FleetInput {
  projectId: string
  taskId?: string
  title?: string
  description?: string
}

export function createLocalFleetTasks(needs: FleetNeeds) {
  const heldKeys = new Set<string>()
  /** By project, so that a stop needs neither the account nor the network. */
  const activeRuns = new Map<string, ActiveRun>()

  /** Refuses a second operation of the same identity instead of queueing it. */
  async function locked(projectId: string, work: (operation: Operation) => Promise<LocalFleetTaskView>) {
    let operation: Operation | undefined
    try {
      const identity = await loadIdentity(needs, projectId)
      if (heldKeys.has(identity.key)) {
        const { refuse } = await openOperation(needs, identity)
        return refuse('running', 'A local task operation is already in progress.', 'busy')
      }
      heldKeys.add(identity.key)
      try {
        operation = await openOperation(needs, identity)
        return await work(operation)
      } finally {
        heldKeys.delete(identity.key)
      }
    } catch (failure) {
      return failureOf(operation?.record ?? {}, failure)
    }
  }

  return {
    register: ({ projectId }: FleetInput) => locked(projectId, register),
    create: ({ projectId, ...texts }: FleetInput) => locked(projectId, operation => create(operation, texts)),
    reconcile: ({ projectId, taskId }: FleetInput) =>
      locked(projectId, operation => reconcile(operation, taskId)),
    release: ({ projectId, taskId }: FleetInput) =>
      locked(projectId, operation => release(operation, taskId)),
    cancel: async ({ projectId }: FleetInput) => cancel(activeRuns.get(projectId)),

    async list({ projectId }: FleetInput): Promise<LocalFleetTaskView> {
      try {
        return await list(await openOperation(needs, await loadIdentity(needs, projectId)))
      } catch (failure) {
        return failureOf({}, failure)
      }
    },

    async run({ projectId, taskId }: FleetInput): Promise<LocalFleetTaskView> {
      if (activeRuns.has(projectId))
        return refusalOf({}, 'running', 'A local draft operation is already in progress.', 'busy')
      const active = { stop: new AbortController() }
      activeRuns.set(projectId, active)
      return locked(projectId, operation => run(operation, taskId, active)).finally(() =>
        activeRuns.delete(projectId),
      )
    },
  }
}
