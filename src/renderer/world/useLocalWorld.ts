/** Whether a window's world is open, and what outlives a visit: drafts, and travelling to another village. */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Project } from '../../types'
import { accountOf } from '../account/accountOf'
import { perWindow, showNotice, useWorkbench } from '../frame'

export interface OpenWorld {
  project: Project
  /** Made of the project's id, path and kind, and the signed-in person. */
  key: string
  session: string
  draftCache: Map<string, string>
  /** Keeps the team's sidebar visible. Otherwise the world fills the window below the top bar. */
  docked: boolean
}

export const hasWorld = (project: Project | undefined): project is Project =>
  Boolean(project?.path) && project?.kind !== 'cloud'

export const localWorldOf = perWindow(workbench => {
  const { navigation, projects } = workbench
  const account = accountOf(workbench).state
  const state = createStore<{ localWorldProject?: OpenWorld }>(() => ({}))
  const draftCaches = new Map<string, Map<string, string>>()
  /** Travelling closes the world first, and then opens the next one in the same layout. */
  let wasDocked = false
  const sessionNow = () => account.getState().config?.accountSession ?? ''

  /** The world that belongs to the window's current place. */
  function worldHere(): Omit<OpenWorld, 'draftCache' | 'docked'> | undefined {
    const { mainView, projectId } = navigation.state.getState().place
    const project = projects.state.getState().list?.find(({ id }) => id === projectId)
    if (mainView !== 'teamChat' || !hasWorld(project)) return undefined
    const session = sessionNow()
    return { project, session, key: JSON.stringify([project.id, project.path, project.kind, session]) }
  }

  function openWorld({ docked = false } = {}): void {
    if (!hasWorld(projects.find(navigation.state.getState().place.projectId)))
      return void showNotice(workbench, 'World', 'The world shows a folder on this computer. Open one first.')
    if (navigation.state.getState().place.mainView !== 'teamChat') navigation.go({ mainView: 'teamChat' })
    const world = worldHere()
    if (!world) return
    const draftCache = draftCaches.get(world.key) ?? new Map<string, string>()
    draftCaches.set(world.key, draftCache)
    wasDocked = docked
    state.setState({ localWorldProject: { ...world, draftCache, docked } })
  }

  const closeWorld = () => state.setState({ localWorldProject: undefined })

  function closeIfLeft(): void {
    const open = state.getState().localWorldProject
    if (open && open.key !== worldHere()?.key) closeWorld()
  }
  navigation.state.subscribe(closeIfLeft)
  projects.state.subscribe(closeIfLeft)
  account.subscribe((_, { config: before }) => {
    if ((before?.accountSession ?? '') !== sessionNow()) draftCaches.clear()
    closeIfLeft()
  })

  return {
    state,
    openWorld,
    closeWorld,
    travelTo(projectId: string): void {
      navigation.go({ mainView: 'teamChat', projectId, memberSlug: '', threadId: '' })
      openWorld({ docked: wasDocked })
    },
  }
})

export const useLocalWorld = (): OpenWorld | undefined =>
  useStore(localWorldOf(useWorkbench()).state, state => state.localWorldProject)
