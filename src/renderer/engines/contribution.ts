import type { Contribution } from '../frame'
import { lazyView } from '../ui'

export const contribution: Contribution = {
  views: { engines: lazyView(async () => (await import('./view/EnginesScreen')).EnginesScreen) },
}
