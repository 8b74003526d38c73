import type { Workbench } from '../../frame'
import { appsNavigationOf } from './useAppsNavigation'

/** Opens an app of the window's project from anywhere; without a slug, the gallery. */
export function openApp(workbench: Workbench, slug: string | null): void {
  const { navigation, projects } = workbench
  const path = projects.find(navigation.state.getState().place.projectId)?.path ?? ''
  appsNavigationOf(workbench).navigate(path, true, slug)
  navigation.go({ mainView: 'apps' })
}
