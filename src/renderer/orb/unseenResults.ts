import { createStore } from 'zustand/vanilla'
import { perWindow } from '../frame/workbench/perWindow'

/** The chats in which the orb has answered while the person was elsewhere, the latest last. */
export const createUnseenResults = () =>
  createStore<{ unseenResults: readonly { projectId: string; threadId: string }[] }>(() => ({
    unseenResults: [],
  }))

export type UnseenResults = ReturnType<typeof createUnseenResults>

export const unseenResultsOf = perWindow(createUnseenResults)
