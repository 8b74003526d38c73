import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'
import { ComputerUseBanner } from './ComputerUseBanner'
import { describeTool, recordComputerResult } from './steps/stepHooks'

export const contribution: Contribution = {
  settings: [
    settingsBlock('computer', async () => (await import('./ComputerUseSettings')).ComputerUseSettings),
  ],
  aboveComposer: [ComputerUseBanner],
  chatHooks: () => ({ describeTool, recordComputerResult }),
}
