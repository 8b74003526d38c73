/** The fields that hold a chat's model for each engine. A chat keeps them all, so that a change of engine loses none. */
export const MODEL_FIELDS = [
  'codexModel',
  'claudeModel',
  'cursorModel',
  'devinModel',
  'antigravityModel',
] as const

export type ModelField = (typeof MODEL_FIELDS)[number]

export type EngineModels = { [Field in ModelField]?: string }
