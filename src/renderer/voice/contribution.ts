import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'

export const contribution: Contribution = {
  settings: [settingsBlock('voice', async () => (await import('./VoiceSettings')).VoiceSettings)],
}
