import type { Contribution } from '../frame'
import { lazyView } from '../ui'

export const contribution: Contribution = {
  views: {
    apps: lazyView(async () => (await import('./view/AppsView')).AppsView),
    nuvroGallery: lazyView(async () => (await import('./kit/NuvroGallery')).NuvroGallery),
  },
  start: workbench =>
    workbench.bridge.onDivuved99OpenRequest(async () => {
      const { openApp } = await import('./navigation/openApp')
      openApp(workbench, 'divuved-99')
    }),
}
