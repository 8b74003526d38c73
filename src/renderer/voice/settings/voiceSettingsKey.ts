/** Ambient listening reads its share of the settings there too. */
export const VOICE_SETTINGS_KEY = 'tarquen:voice-settings:v2'
