/** Which engine thinks about what was heard, how hard and how often. */
import { finiteNumber, recordOf, trimmedTextOf } from '../../../base/json/fields'
import { clampInteger } from '../../../base/text/clampInteger'

const DEEP_CADENCE_MS = 60_000
const DEEP_CADENCE_MIN_MS = 15_000
const DEEP_CADENCE_MAX_MS = 600_000

const ENGINES = {
  claude: { model: 'claude-opus-5-5', models: /^claude/i },
  codex: { model: 'gpt-6-sol', models: /^(gpt|o\d|codex)/i },
  nuvro: { model: 'nuvro:pro', models: /^nuvro:(pro|max)$/ },
}

const EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max']

export type DeepEngine = keyof typeof ENGINES | 'off'

export interface DeepSettings {
  isEnabled: boolean
  engine: DeepEngine
  /** The person's choice, else the engine's default. */
  model: string
  effort: string
  cadenceMs: number
}

export function readDeepSettings(
  given: unknown,
  { auto, isAllowed }: { auto: DeepEngine; isAllowed: boolean },
): DeepSettings {
  const { engine: asked, model, effort, cadenceMs, cadenceSec, enabled } = recordOf(given)
  const named = normalizeDeepEngine(asked)
  const engine = named === 'auto' ? auto : named
  const cadence = finiteNumber(cadenceMs ?? Number(cadenceSec) * 1000) ?? 0
  return {
    isEnabled: isAllowed && enabled !== false && engine !== 'off',
    engine,
    model: normalizeDeepModelFor(engine, model) || defaultDeepModel(engine),
    effort: normalizeDeepEffort(effort, engine),
    cadenceMs: clampInteger(
      cadence > 0 ? cadence : Number.NaN,
      DEEP_CADENCE_MIN_MS,
      DEEP_CADENCE_MAX_MS,
      DEEP_CADENCE_MS,
    ),
  }
}

export function normalizeDeepEngine(value: unknown): DeepEngine | 'auto' {
  const name = trimmedTextOf(value).toLowerCase()
  if (['off', 'none', 'disabled'].includes(name)) return 'off'
  return Object.hasOwn(ENGINES, name) ? (name as DeepEngine) : 'auto'
}

const defaultDeepModel = (engine: DeepEngine): string => (engine === 'off' ? '' : ENGINES[engine].model)

/** The result is put on a command line, so only an id of that engine gets through. */
function normalizeDeepModelFor(engine: DeepEngine, value: unknown): string {
  const id = trimmedTextOf(value)
  return engine !== 'off' && /^[a-z\d.:[\]-]{1,64}$/i.test(id) && ENGINES[engine].models.test(id) ? id : ''
}

function normalizeDeepEffort(value: unknown, engine: DeepEngine): string {
  const effort = trimmedTextOf(value).toLowerCase()
  if (!EFFORTS.includes(effort)) return 'high'
  return engine === 'codex' && effort === 'max' ? 'xhigh' : effort
}
