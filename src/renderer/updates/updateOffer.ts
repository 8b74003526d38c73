/** Offers a new version that is ready, until the person installs or dismisses it. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../bridge/page'
import type { UpdateStatus } from '../../types'
import { windowStorage } from '../windowStorage'

const DISMISSED_KEY = 'tarquen:dismissed-update:v1'

export interface UpdateState {
  /** Undefined until the main process has reported it. */
  status?: UpdateStatus
  isInstalling: boolean
  error: string
  /** The version that the person has dismissed. A newer one is offered again. */
  dismissedVersion: string
}

export interface UpdatePromptNeeds {
  tarquen: Pick<Bridge, 'getUpdateStatus' | 'onUpdateEvent' | 'installUpdate'>
  storage?: Pick<typeof windowStorage, 'read' | 'write'>
}

export function createUpdatePrompt({ tarquen, storage = windowStorage }: UpdatePromptNeeds) {
  const store = createStore<UpdateState>(() => ({
    isInstalling: false,
    error: '',
    dismissedVersion: storage.read(DISMISSED_KEY) ?? '',
  }))

  return {
    store,

    /** Returns the function that stops listening. */
    follow(): () => void {
      let isFollowing = true
      const stopListening = tarquen.onUpdateEvent(status =>
        store.setState({ status, ...(status.status === 'downloaded' && { error: '' }) }),
      )
      tarquen.getUpdateStatus().then(
        status => {
          if (isFollowing && status) store.setState({ status })
        },
        // If this fails, nothing is offered until the next event.
        () => {},
      )
      return () => {
        isFollowing = false
        stopListening()
      }
    },

    dismiss(): void {
      const dismissedVersion = readyVersion(store.getState())
      if (!dismissedVersion) return
      store.setState({ dismissedVersion })
      storage.write(DISMISSED_KEY, dismissedVersion)
    },

    /** If it succeeds, the application restarts as the new version. */
    async install(): Promise<void> {
      if (store.getState().isInstalling) return
      store.setState({ isInstalling: true, error: '' })
      try {
        const answer = await tarquen.installUpdate()
        if (!answer.ok) store.setState({ error: answer.error || 'No update is ready to install.' })
      } catch (error) {
        store.setState({ error: error instanceof Error ? error.message : 'Could not install the update.' })
      } finally {
        store.setState({ isInstalling: false })
      }
    },
  }
}

export const readyVersion = ({ status }: UpdateState): string =>
  status?.downloadedVersion || status?.availableVersion || ''

export const isBusy = ({ status, isInstalling }: UpdateState): boolean =>
  isInstalling || status?.status === 'installing'

export function isOffered(state: UpdateState): boolean {
  const version = readyVersion(state)
  return (
    (state.status?.status === 'downloaded' || isBusy(state)) &&
    !!version &&
    version !== state.dismissedVersion
  )
}
