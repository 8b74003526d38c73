/** Which app a window has chosen in each project. The choice outlives the run; the open surface doesn't. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'

export interface AppsPlace {
  active: boolean
  slug: string | null
}

export function createAppsNavigation(bridge: Pick<Bridge, 'getAppsNavigation' | 'saveAppsNavigation'>) {
  /** By project path. A project without an entry hasn't been read yet. */
  const state = createStore<Record<string, AppsPlace>>(() => ({}))
  let saving: Promise<unknown> = Promise.resolve()

  return {
    state,

    /** Where the window is in this project. What the person has done in it meanwhile wins over what was stored. */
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
      // Without a project there is nowhere to keep it.
      if (!path) return
      // One after the other, so that the last choice is the one that stays.
      saving = saving
        .then(() => bridge.saveAppsNavigation(path, place))
        .catch(error => console.warn('[apps] Could not save navigation', error))
    },
  }
}
