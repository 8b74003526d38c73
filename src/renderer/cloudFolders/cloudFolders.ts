/** The window's view of the projects' cloud folders, and what its popover shows. The main process does the syncing. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../bridge/page'
import type { CloudComputerChoice, CloudFolderEvent, CloudFolderSyncResult, Project } from '../../types'
import {
  applyCloudFolderResult,
  type CloudFolderStatus,
  mergedCloudFolderStatus,
  withProgress,
} from './status'

export interface CloudFoldersState {
  /** By project, as far as this page knows. */
  statuses: Record<string, CloudFolderStatus | undefined>
  /** The open popover. `reason` says why another computer must be chosen. */
  shown?: { projectId: string; view: 'status' | 'choice'; reason?: string }
  /** Undefined while they are being loaded. */
  computers?: { list: CloudComputerChoice[]; error?: string }
}

export type CloudFolders = ReturnType<typeof createCloudFolderView>

type Needed = 'syncCloudFolder' | 'detachCloudFolder' | 'listCloudComputers'

const NOT_DETACHED = 'Could not take it off the cloud.'

export function createCloudFolderView(bridge: Pick<Bridge, Needed>, reloadProjects: () => Promise<void>) {
  const state = createStore<CloudFoldersState>(() => ({ statuses: {} }))
  const liveOf = (projectId: string) => state.getState().statuses[projectId]
  const statusOf = (project: Project) => mergedCloudFolderStatus(project, liveOf(project.id))
  const set = (projectId: string, status?: CloudFolderStatus) =>
    state.setState(({ statuses }) => ({ statuses: { ...statuses, [projectId]: status } }))

  const showStatus = (projectId: string) => state.setState({ shown: { projectId, view: 'status' } })

  async function showChoice(projectId: string, reason?: string) {
    state.setState({ shown: { projectId, view: 'choice', reason }, computers: undefined })
    const answer = await bridge.listCloudComputers().catch(() => null)
    const error = answer?.ok ? undefined : answer?.error || 'Could not load your computers. Try again.'
    state.setState({ computers: { list: answer?.computers ?? [], error } })
  }

  return {
    state,
    showStatus,
    showChoice,
    close: () => state.setState({ shown: undefined }),

    /** Called when another person signs in. */
    forget: () => state.setState({ statuses: {}, shown: undefined }),

    /** Also shows automatic syncs and those of other windows. */
    hear(event: CloudFolderEvent) {
      const { projectId } = event
      if (!projectId) return
      const live = liveOf(projectId)
      if (event.kind === 'progress') set(projectId, withProgress(live, event))
      else if (event.kind === 'result' && event.result) {
        if (!event.result.needsComputer) set(projectId, applyCloudFolderResult(live, event.result))
        else if (live?.phase === 'syncing') set(projectId, undefined)
        void reloadProjects()
      }
    },

    async sync(project: Project, computer?: Pick<CloudComputerChoice, 'id' | 'name'>) {
      const projectId = project.id
      const before = statusOf(project)
      showStatus(projectId)
      if (before?.phase === 'syncing') return
      const computerName = computer?.name ?? before?.computerName
      set(projectId, { ...withProgress(before, { step: 'starting' }), computerName })
      const result = await bridge
        .syncCloudFolder({ projectId, computerId: computer?.id })
        .catch((): CloudFolderSyncResult => ({ ok: false, error: 'The sync did not finish.' }))
      if (!result.needsComputer)
        return set(projectId, applyCloudFolderResult(liveOf(projectId), result, computer?.name))
      set(projectId, undefined)
      // If the person has closed the popover meanwhile, it must not reopen and take the focus.
      if (state.getState().shown?.projectId === projectId) await showChoice(projectId, result.error)
    },

    async detach(project: Project) {
      const answer = await bridge.detachCloudFolder({ projectId: project.id }).catch(() => null)
      if (!answer?.ok)
        return set(project.id, {
          ...statusOf(project),
          phase: 'problem',
          error: answer?.error || NOT_DETACHED,
        })
      set(project.id, { phase: 'off', computerName: answer.computerName, remoteDir: answer.remoteDir })
      await reloadProjects()
    },
  }
}
