import type { Contribution } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'
import { whileVisible } from './composer/whileVisible'

const button = () => import('./composer/VoiceButton')

export const contribution: Contribution = {
  composerButtons: [whileVisible(async () => (await button()).ComposerVoiceButton)],
  topBarItems: [whileVisible(async () => (await button()).VoiceMicrophoneSign)],
  aboveComposer: [whileVisible(async () => (await import('./composer/VoiceBars')).VoiceBars)],
  settings: [
    settingsBlock('voice', async () => (await import('./settings/VoiceSettingsBlock')).VoiceSettingsBlock),
  ],
}
