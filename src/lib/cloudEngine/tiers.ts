/** The cloud engine's tiers: the model that the backend knows, and the engine that a window offers for it. */
export const NUVRO2_DESKTOP_MODELS = [
  { slug: 'fast', label: 'Fast', model: 'nuvro:fast', backend: 'nuvro2-fast' },
  { slug: 'pro', label: 'Pro', model: 'nuvro:pro', backend: 'nuvro2-pro' },
  { slug: 'max', label: 'Max', model: 'nuvro:max', backend: 'nuvro2-max' },
] as const

export const DEFAULT_MODEL = 'nuvro:fast'

const NUVRO2_VISION_LANES = ['nuvro:flash', 'nuvro:max', 'nuvro:fusion']

/** The cheapest one that sees. */
const NUVRO2_IMAGE_LANE = 'nuvro:flash'

export const modelForPictures = (model: string): string =>
  NUVRO2_VISION_LANES.includes(model) ? model : NUVRO2_IMAGE_LANE
