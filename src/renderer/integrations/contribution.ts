import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'

export const contribution: Contribution = {
  settings: [
    settingsBlock(
      'integrations',
      async () => (await import('./settings/IntegrationSettings')).IntegrationSettings,
    ),
  ],
}
