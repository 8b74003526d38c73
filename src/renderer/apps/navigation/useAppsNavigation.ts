import { useEffect } from 'react'
import { useStore } from 'zustand'
import { perWindow, useWorkbench } from '../../frame'
import { useStableCallback } from '../../ui'
import { createAppsNavigation } from './appsNavigation'

export const appsNavigationOf = perWindow(({ bridge }) => createAppsNavigation(bridge))

/** For whoever opens and closes the apps surface. Coming back to a project, it is as the person left it. */
export function useAppsNavigation(
  projectPath: string,
  active: boolean,
  onActive: (active: boolean) => void,
  navigationKey: unknown = active,
) {
  const navigation = appsNavigationOf(useWorkbench())
  const place = useStore(navigation.state, places => places[projectPath])
  const tell = useStableCallback(onActive)

  useEffect(() => {
    let isCurrent = true
    if (projectPath) void navigation.enter(projectPath).then(({ active }) => isCurrent && tell(active))
    return () => {
      isCurrent = false
    }
  }, [navigation, projectPath, tell])

  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the surface is opened or closed from outside
  useEffect(() => {
    if (place && place.active !== active) navigation.navigate(projectPath, active)
  }, [navigationKey])

  function navigate(isActive: boolean, slug?: string | null, path = projectPath): void {
    if (!path) return
    navigation.navigate(path, isActive, slug)
    tell(isActive)
  }

  return {
    slug: place?.slug ?? null,
    hydrated: place !== undefined,
    navigate,
    select: (slug: string) => navigate(active, slug),
  }
}
