/** Offers the person a new version that is ready, until they take it or put it off. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../bridge/page'
import type { UpdateStatus } from '../../types'
import { windowStorage } from '../windowStorage'

const DISMISSED_KEY = 'tarquen:dismissed-update:v1'

export interface UpdateState {
  /** Missing until the main process has said something. */
  status?: UpdateStatus
  isInstalling: boolean
  error: string
  /** The version that the person has put off. A newer one is offered again. */
  dismissedVersion: string
}

export interface UpdatePromptNeeds {
  tarquen?: Pick<Bridge, 'getUpdateStatus' | 'onUpdateEvent' | 'installUpdate'>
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

    /** Returns what ends it. */
    follow(): () => void {
      let isFollowing = true
      const stopListening = tarquen?.onUpdateEvent(status =>
        store.setState({ status, ...(status.status === 'downloaded' && { error: '' }) }),
      )
      tarquen?.getUpdateStatus().then(
        status => {
          if (isFollowing && status) store.setState({ status })
        },
        // Then nothing is offered until there is news.
        () => {},
      )
      return () => {
        isFollowing = false
        stopListening?.()
      }
    },

    dismiss(): void {
      const dismissedVersion = readyVersion(store.getState())
      if (!dismissedVersion) return
      store.setState({ dismissedVersion })
      storage.write(DISMISSED_KEY, dismissedVersion)
    },

    /** When it works, the application ends and comes back as the new version. */
    async install(): Promise<void> {
      if (store.getState().isInstalling) return
      store.setState({ isInstalling: true, error: '' })
      try {
        const answer = await tarquen?.installUpdate()
        if (!answer?.ok) store.setState({ error: answer?.error || 'No update is ready to install.' })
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
