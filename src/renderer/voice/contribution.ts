import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'
import { whileVisible } from './composer/whileVisible'

export const contribution: Contribution = {
  composerButtons: [whileVisible(async () => (await import('./composer/VoiceButton')).ComposerVoiceButton)],
  aboveComposer: [whileVisible(async () => (await import('./composer/VoiceBars')).VoiceBars)],
  settings: [
    settingsBlock('voice', async () => (await import('./settings/VoiceSettingsBlock')).VoiceSettingsBlock),
  ],
}
