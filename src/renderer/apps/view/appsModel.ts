/**
 * The lists of apps and the screens that a window has read. Old data stays shown during a new read, and of several
 * reads only the latest counts.
 */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { answerOrRefuse } from '../../../lib/base/answers'
import type { AppDescriptor, AppScreenAnswer } from '../../../types'

export interface AppList {
  apps: readonly AppDescriptor[]
  /** Why the last read failed. */
  message?: string
}

export interface AppsState {
  /** By project path, which is empty without a project. */
  lists: Record<string, AppList>
  /** By `screenKey`. */
  screens: Record<string, AppScreenAnswer>
}

export const screenKey = (projectPath: string, slug: string) => `${slug}:${projectPath}`

export function createAppsModel(bridge: Pick<Bridge, 'listApps' | 'getAppExperience'>) {
  const state = createStore<AppsState>(() => ({ lists: {}, screens: {} }))
  const attempts = new Map<string, number>()

  /** Returns a test of whether this attempt is still the latest. */
  function startAttempt(key: string): () => boolean {
    const attempt = (attempts.get(key) ?? 0) + 1
    attempts.set(key, attempt)
    return () => attempts.get(key) === attempt
  }
  const appsOf = (projectPath: string) => state.getState().lists[projectPath]?.apps ?? []
  const setList = (projectPath: string, list: AppList) =>
    state.setState(({ lists }) => ({ lists: { ...lists, [projectPath]: list } }))

  return {
    state,

    async readList(projectPath: string): Promise<void> {
      const isLatest = startAttempt(projectPath)
      const answer = await answerOrRefuse(() => bridge.listApps(projectPath || undefined))
      if (!isLatest()) return
      setList(
        projectPath,
        answer.ok ? { apps: answer.apps } : { apps: appsOf(projectPath), message: answer.error },
      )
    },

    created(projectPath: string, app: AppDescriptor): void {
      // Cancels a running read, which may miss the new app.
      startAttempt(projectPath)
      const apps = [...appsOf(projectPath).filter(({ slug }) => slug !== app.slug), app]
      setList(projectPath, { apps: apps.sort((one, other) => one.name.localeCompare(other.name)) })
    },

    /**
     * A new object returns to the app's first screen. So an automatic read replaces nothing unless the data has
     * changed: the person may have opened a row meanwhile.
     */
    async readScreen(projectPath: string, slug: string, { isUnasked = false } = {}): Promise<void> {
      const key = screenKey(projectPath, slug)
      const isLatest = startAttempt(key)
      const answer = await answerOrRefuse(() => bridge.getAppExperience(slug, projectPath || undefined))
      const screen = { experience: null, ...answer }
      const { screens } = state.getState()
      if (!isLatest() || (isUnasked && JSON.stringify(screen) === JSON.stringify(screens[key]))) return
      state.setState({ screens: { ...screens, [key]: screen } })
    },
  }
}
