/** The ways to ask whether a line was meant for the application. The backend accepts only ids that it knows too. */
import variants from './ambientJudgeVariants.json'

export const WORDINGS: Readonly<Record<string, string>> = variants
export const NUVRO_WORDING_IDS = Object.keys(WORDINGS)
export const TO_ME_INSTRUCTIONS = variants.current

export const wordingFor = (id = ''): string =>
  (Object.hasOwn(WORDINGS, id) && WORDINGS[id]) || TO_ME_INSTRUCTIONS
