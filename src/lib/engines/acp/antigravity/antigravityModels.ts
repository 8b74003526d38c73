/** Antigravity's models: those that are built in, and the two places where it tells its own. */
import { listOf, recordOf, trimmedTextOf } from '../../../base/json/fields'
import { firstOfEachId } from '../../catalog/modelIds'

export interface AntigravityModel {
  id: string
  label: string
}

export const DEFAULT_ANTIGRAVITY_MODEL = 'gemini-4-neon-high'

export const ANTIGRAVITY_FALLBACK_MODELS: readonly AntigravityModel[] = [
  { id: 'gemini-4-neon-high', label: 'Gemini 4 Neon (High)' },
  { id: 'gemini-4-neon-xhigh', label: 'Gemini 4 Neon (XHigh)' },
  { id: 'gemini-4-neon-medium', label: 'Gemini 4 Neon (Medium)' },
  { id: 'gemini-4-neon-low', label: 'Gemini 4 Neon (Low)' },
  { id: 'gemini-4-carbon-high', label: 'Gemini 4 Carbon (High)' },
  { id: 'gemini-4-carbon-medium', label: 'Gemini 4 Carbon (Medium)' },
  { id: 'gemini-4-argon-high', label: 'Gemini 4 Argon (High)' },
  { id: 'gemini-4-argon-medium', label: 'Gemini 4 Argon (Medium)' },
  { id: 'gemini-4-hydrogen-high', label: 'Gemini 4 Hydrogen (High)' },
  { id: 'gemini-3.8-flash-medium', label: 'Gemini 3.8 Flash (Medium)' },
  { id: 'claude-opus-5-5-high', label: 'Claude Opus 5.5 (High)' },
  { id: 'claude-sonnet-5-5-medium', label: 'Claude Sonnet 5.5 (Medium)' },
]

/** From what `agy models` prints. */
export function parseAntigravityModelsList(output: string): AntigravityModel[] {
  const lines = output.split('\n').map(line => line.trim())
  return firstOfEachId(
    lines.flatMap(line => {
      const [, id, label] = /^(?!fetching\b)([a-z\d][\w.:/-]{1,99})(?:\t|\s{2})\s*(.+)$/i.exec(line) ?? []
      return id && label ? { id, label } : []
    }),
  )
}

/** From the answer that opened a session. */
export function parseAntigravityAcpModels(session: unknown): AntigravityModel[] {
  const rows = listOf(recordOf(recordOf(session).models).availableModels).map(recordOf)
  return firstOfEachId(
    rows.flatMap(row => {
      const id = trimmedTextOf(row.modelId || row.id)
      return /^[a-z\d][\w.:/-]{0,99}$/i.test(id)
        ? { id, label: trimmedTextOf(row.name || row.label) || id }
        : []
    }),
  )
}
