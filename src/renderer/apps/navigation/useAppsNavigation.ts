import { useEffect } from 'react'
import { useStore } from 'zustand'
import { perWindow, useWorkbench } from '../../frame'
import { createAppsNavigation } from './appsNavigation'

export const appsNavigationOf = perWindow(({ bridge }) => createAppsNavigation(bridge))

/** For the Apps view: when the person returns to a project, its last app opens again. */
export function useAppsNavigation(projectPath: string) {
  const navigation = appsNavigationOf(useWorkbench())
  const place = useStore(navigation.state, places => places[projectPath])

  useEffect(() => {
    const entered = navigation.enter(projectPath)
    const note = (active: boolean) => void entered.then(() => navigation.navigate(projectPath, active))
    note(true)
    return () => note(false)
  }, [navigation, projectPath])

  return {
    slug: place?.slug ?? null,
    hydrated: place !== undefined,
    select: (slug: string | null) => navigation.navigate(projectPath, true, slug),
  }
}
