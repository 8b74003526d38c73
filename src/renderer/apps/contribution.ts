import type { Contribution } from '../frame'
import { lazyView } from '../ui'

export const contribution: Contribution = {
  views: {
    apps: lazyView(async () => (await import('./view/AppsView')).AppsView),
    nuvroGallery: lazyView(async () => (await import('./kit/NuvroGallery')).NuvroGallery),
  },
  start: workbench =>
    workbench.bridge.onDivuved99OpenRequest(async () => {
      // A window that was opened for this goes to its first place once it has its projects, and would leave again.
      const [{ openApp }] = await Promise.all([import('./navigation/openApp'), workbench.projects.load()])
      openApp(workbench, 'divuved-99')
    }),
}
