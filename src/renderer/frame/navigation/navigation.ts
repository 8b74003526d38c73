/**
 * Where the person is in a window, and where they have been. Every step goes through `go`, so only steps that lead
 * somewhere else are remembered.
 */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { ViewName } from '../../../lib/windows/viewNames'
import { type MainView, showsChat } from '../mainView'

const LONGEST_HISTORY = 40

/** A view that has places of its own adds its fields. */
export interface Place {
  mainView: MainView
  projectId: string
  /** Empty for a chat that has no message yet. */
  threadId: string
  /** Who is selected in the views of the team. */
  memberSlug: string
  /** Those that are open beside the main view, the latest last. */
  panels: readonly ViewName[]
  /** What the panel `split-chat` shows. */
  splitChat?: { projectId: string; threadId: string }
}

export interface NavigationState {
  place: Place
  /** The latest last. */
  back: readonly Place[]
  /** The next first. */
  forward: readonly Place[]
  /** How often the person has asked for the main view that was there already. A panel may hide it. */
  asked?: number
}

export interface Navigation {
  state: StoreApi<NavigationState>
  /** Without a trace, the person can't come back to the place they leave. */
  go(change: Partial<Place>, options?: { leavesTrace?: boolean }): void
  goBack(): void
  goForward(): void
  /** Takes places out of the history that don't exist any more. */
  forget(isGone: (place: Place) => boolean): void
}

export const nowhere: Place = { mainView: 'chat', projectId: '', threadId: '', memberSlug: '', panels: [] }

export function createNavigation(start: Place): Navigation {
  const state = createStore<NavigationState>(() => ({ place: start, back: [], forward: [] }))

  return {
    state,

    go(change, { leavesTrace = true } = {}) {
      const { place, back, forward } = state.getState()
      // A member belongs to one project.
      const leavesProject = change.projectId !== undefined && change.projectId !== place.projectId
      const next = { ...place, ...(leavesProject && { memberSlug: '' }), ...change }
      if (isSamePlace(next, place)) {
        if (change.mainView) state.setState(({ asked = 0 }) => ({ asked: asked + 1 }))
        return
      }
      state.setState(
        leavesTrace
          ? { place: next, back: [...back, place].slice(-LONGEST_HISTORY), forward: [] }
          : withoutStandstill({ place: next, back, forward }),
      )
    },

    goBack() {
      const { place, back, forward } = state.getState()
      const previous = back.at(-1)
      if (!previous) return
      state.setState({
        place: previous,
        back: back.slice(0, -1),
        forward: [place, ...forward].slice(0, LONGEST_HISTORY),
      })
    },

    goForward() {
      const { place, back, forward } = state.getState()
      const [next, ...rest] = forward
      if (!next) return
      state.setState({ place: next, back: [...back, place].slice(-LONGEST_HISTORY), forward: rest })
    },

    forget(isGone) {
      const { place, back, forward } = state.getState()
      const isThere = (known: Place) => !isGone(known)
      state.setState(
        withoutStandstill({ place, back: back.filter(isThere), forward: forward.filter(isThere) }),
      )
    },
  }
}

/** By id, what a person at this place can read. */
export const chatsInSight = ({ mainView, threadId, panels, splitChat }: Place): string[] => [
  ...(showsChat(mainView) && threadId ? [threadId] : []),
  ...(panels.includes('split-chat') && splitChat ? [splitChat.threadId] : []),
]

const isSamePlace = (one: Place, other: Place): boolean => signatureOf(one) === signatureOf(other)

const signatureOf = ({ mainView, projectId, threadId, memberSlug, panels, splitChat }: Place): string =>
  JSON.stringify([
    mainView,
    projectId,
    threadId,
    memberSlug,
    panels,
    panels.includes('split-chat') && splitChat,
  ])

/** Each step back or forward has to lead to another place than the one before it. */
function withoutStandstill({ place, back, forward }: NavigationState): NavigationState {
  const distinct = (places: readonly Place[]) =>
    places.filter((known, at) => at === 0 || !isSamePlace(known, places[at - 1]!))
  return {
    place,
    back: distinct([...back, place]).slice(0, -1),
    forward: distinct([place, ...forward]).slice(1),
  }
}
