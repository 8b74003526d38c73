/** Which app a window has open in each project. The choice is saved; the open surface isn't. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'

export interface AppsPlace {
  active: boolean
  slug: string | null
}

export function createAppsNavigation(bridge: Pick<Bridge, 'getAppsNavigation' | 'saveAppsNavigation'>) {
  /** By project path. A missing entry hasn't been read yet. */
  const state = createStore<Record<string, AppsPlace>>(() => ({}))
  let saving: Promise<unknown> = Promise.resolve()

  return {
    state,

    /** The window's place in this project. What the person does during the read wins over the saved place. */
    async enter(path: string): Promise<AppsPlace> {
      if (!state.getState()[path]) {
        const stored = await bridge.getAppsNavigation(path).catch(() => undefined)
        state.setState(known => ({ [path]: known[path] ?? { active: false, slug: stored?.slug ?? null } }))
      }
      return state.getState()[path]!
    },

    navigate(path: string, active: boolean, slug = state.getState()[path]?.slug ?? null): void {
      const place = { active, slug }
      state.setState({ [path]: place })
      // Without a project, there is nowhere to save it.
      if (!path) return
      // Saves in order, so that the last choice remains.
      saving = saving
        .then(() => bridge.saveAppsNavigation(path, place))
        .catch(error => console.warn('[apps] Could not save navigation', error))
    },
  }
}
