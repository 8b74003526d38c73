import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'

export const contribution: Contribution = {
  settings: [settingsBlock('account', async () => (await import('./LookSettings')).LookSettings)],
}
