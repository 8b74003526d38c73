/** The project's choice between this Mac and a cloud workspace, which the main process stores. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import type { OrbCloudAnswers, OrbCloudWorkspace, OrbComputer, OrbComputerSelection } from '../../../types'
import { windowStorage } from '../../windowStorage'

export type CloudCall = <Action extends keyof OrbCloudAnswers>(
  action: Action,
  fields?: object,
) => Promise<OrbCloudAnswers[Action]>

interface PickerState {
  setting?: OrbComputerSelection
  error: string
  busy: boolean
}

const WITHOUT_CLOUD: OrbComputerSelection = { accountId: '', target: 'this-mac', workspaces: [], jobs: [] }

export type ComputerPicker = ReturnType<typeof createComputerPicker>

export function createComputerPicker(bridge: Pick<Bridge, 'desktopOrbCloud'>, projectId: string) {
  const state = createStore<PickerState>(() => ({ error: '', busy: false }))
  /** Set once the person has continued without the cloud, so that they aren't asked each time. */
  const localKey = `nuvro.orb.local-computer:${projectId || 'none'}`
  let generation = 0

  const call: CloudCall = async (action, fields) => {
    const answer = await bridge.desktopOrbCloud({ ...fields, action, projectId })
    if (answer.ok !== true) throw new Error(answer.error || 'Cloud computer is unavailable.')
    return answer as never
  }

  /** Only the newest load or selection counts. */
  async function settle(
    asked: Promise<OrbComputerSelection>,
    failed: (error: string) => Partial<PickerState>,
  ) {
    const own = ++generation
    const change = await asked.then(
      setting => ({ setting }),
      error => failed(messageOf(error)),
    )
    if (own === generation) state.setState({ ...change, busy: false })
  }

  function load(error = ''): Promise<void> {
    state.setState({ error })
    return settle(call('load'), error =>
      !state.getState().setting && windowStorage.read(localKey) ? { setting: WITHOUT_CLOUD } : { error },
    )
  }

  function select(target: OrbComputer, workspace?: OrbCloudWorkspace): Promise<void> {
    const { setting = WITHOUT_CLOUD } = state.getState()
    state.setState({ busy: true, error: '' })
    if (target === 'cloud') windowStorage.remove(localKey)
    return settle(call('select', { accountId: setting.accountId || undefined, target, workspace }), error =>
      target === 'cloud'
        ? { error }
        : { error: 'Could not save the computer setting. Try again.', setting: { ...setting, target } },
    )
  }

  return {
    state,
    call,
    load,
    select,

    switchToCloud(): Promise<void> {
      const workspace = state.getState().setting?.workspace
      return workspace ? select('cloud', workspace) : load('Choose a cloud workspace.')
    },

    goOnWithoutCloud(): void {
      windowStorage.write(localKey, 'this-mac')
      state.setState({ error: '', setting: WITHOUT_CLOUD })
    },

    /** From now on the main process refuses requests that still run for the project. */
    close(): void {
      generation += 1
      // A failure is ignored, as the orb has closed.
      call('invalidate').catch(() => {})
    },
  }
}
