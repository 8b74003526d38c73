/** Ambient listening also reads its settings from here. */
export const VOICE_SETTINGS_KEY = 'tarquen:voice-settings:v2'
