import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'

export const contribution: Contribution = {
  settings: [
    settingsBlock('computer', async () => (await import('./ComputerUseSettings')).ComputerUseSettings),
  ],
}
