import { createStore } from 'zustand/vanilla'
import { isFinished } from '../../../lib/orb/desktop/orbJobs'
import { CLOUD_READING } from '../../../lib/orb/desktop/orbPrompt'
import type { OrbComputerSelection } from '../../../types'
import type { CloudCall } from './computerPicker'
import type { OrbExecutor, OrbProject } from './orbSession'

/** The main process does the work; each action names the account and the workspace that the person sees. */
export function cloudExecutor(
  { projectId, projectPath }: OrbProject,
  { accountId, workspace, jobs }: OrbComputerSelection,
  call: CloudCall,
): OrbExecutor {
  const chosen = { accountId, workspace }
  const state = createStore(() => ({ jobs }))
  return {
    key: JSON.stringify([projectId, accountId, workspace?.workspaceId]),
    note: `Runs in the cloud on ${workspace?.name}.`,
    know: () => call('context', chosen),
    think: async prompt => (await call('think', { ...chosen, message: `${prompt}\n${CLOUD_READING}` })).text,

    async approve(handoff, proposalId) {
      const { job } = await call('approve', { ...chosen, handoff, proposalId, projectPath })
      state.setState(({ jobs }) => ({ jobs: [...jobs.filter(({ id }) => id !== job.id), job] }))
    },

    async refreshJobs() {
      if (!state.getState().jobs.every(isFinished))
        state.setState({ jobs: (await call('poll', chosen)).jobs })
    },
    jobs: () => state.getState().jobs,
    onJobs: state.subscribe,
  }
}
