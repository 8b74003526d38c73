/** The name and the model of the teammate on this computer. */
export const HOME_PLAYER_NAME = 'Olni'
export const HOME_PLAYER_SLUG = 'home-player'
export const HOME_PLAYER_BACKEND = 'home'

export const HOME_PLAYER_MODEL = 'mlx-community/Qwen3-4B-Instruct-2507-4bit'
export const HOME_PLAYER_SIZE_BYTES = 2_278_972_236

export const HOME_RUNTIME_PYTHON = '3.12.13'
/** An estimate: Python with the locked packages. */
export const HOME_RUNTIME_SIZE_BYTES = 400_000_000

export const HELPER_MISSING = "Olni's local helper is missing."
export const HOME_TURN_FAILED = `${HOME_PLAYER_NAME} couldn't answer this time. Try again.`
export const HOME_NEEDS_SETTLING = `${HOME_PLAYER_NAME} couldn't answer. Tap his card to settle him in again.`

export const homeModelLabel = (model: string): string =>
  model
    .slice(model.lastIndexOf('/') + 1)
    .split('-')
    .filter(Boolean)
    .join(' ')
