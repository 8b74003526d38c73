import { useEffect } from 'react'
import { createStore, useStore } from 'zustand'
import type { HomePlayerStatus } from '../../types'
import { perWindow, useWorkbench } from '../frame'

export const homeStatusOf = perWindow(({ bridge }) => {
  const state = createStore<{ status?: HomePlayerStatus }>(() => ({}))
  let isFollowed = false
  return {
    state,
    /** Asking loads the model, so this waits until some part of the team is shown. */
    follow(): void {
      if (isFollowed) return
      isFollowed = true
      bridge.onHomePlayerEvent(status => state.setState({ status }))
      // A status that was pushed meanwhile is newer.
      bridge.getHomePlayerStatus().then(
        answer => state.setState(({ status = answer }) => ({ status })),
        () => {},
      )
    },
  }
})

/** Undefined until it is known. */
export function useHomePlayerStatus(): HomePlayerStatus | undefined {
  const { state, follow } = homeStatusOf(useWorkbench())
  useEffect(follow, [follow])
  return useStore(state, ({ status }) => (status?.state ? status : undefined))
}
