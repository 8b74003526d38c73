import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'
import { lazyView } from '../ui'

export const contribution: Contribution = {
  views: { engines: lazyView(async () => (await import('./view/EnginesScreen')).EnginesScreen) },
  settings: [
    settingsBlock('engines', async () => (await import('./settings/EngineSettings')).EngineSettings),
  ],
}
