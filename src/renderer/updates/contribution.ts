import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'
import { UpdatePrompt } from './UpdatePrompt'

export const contribution: Contribution = {
  overlays: [UpdatePrompt],
  settings: [settingsBlock('updates', async () => (await import('./UpdateSettings')).UpdateSettings)],
}
