/** Which engines and models a picker shows, and in which groups. */
import type { Backend, CatalogModel, EngineReadiness } from '../../types'
import { CLOUD_ORDER, LOCAL_ORDER } from './engineNames'

export interface EngineOption {
  id: Backend
  label: string
  /** Otherwise the id tells. */
  where?: 'cloud' | 'local'
  /** Absent: nobody has looked yet. */
  ready?: boolean
  /** Why it isn't ready. */
  detail?: string
}

export function groupEnginesForPicker(
  options: readonly EngineOption[],
  selectedId: Backend,
  showAll = false,
): { cloud: EngineOption[]; local: EngineOption[] } {
  const shown = collapseCodexEngines(options, selectedId).filter(
    option => showAll || shownInPicker(option, selectedId),
  )
  return {
    cloud: inOrder(shown.filter(isCloudEngine), CLOUD_ORDER),
    local: inOrder(
      shown.filter(option => !isCloudEngine(option)),
      LOCAL_ORDER,
    ),
  }
}

/** Codex can be reached in two ways. The person sees one: the way that the chat goes already. */
export function collapseCodexEngines(
  options: readonly EngineOption[],
  selectedId: Backend,
): readonly EngineOption[] {
  const isAcp = selectedId === 'codex-acp' && options.some(({ id }) => id === 'codex-acp')
  const hidden = isAcp ? 'codex' : 'codex-acp'
  return options
    .filter(({ id }) => id !== hidden)
    .map(option => (option.id === 'codex-acp' ? { ...option, label: 'Codex' } : option))
}

/**
 * Claude has two ways too, and they can do different things. The list shows the chat's own, else `claude-acp`; this is
 * the other, for "More engines".
 */
export const otherClaude = (selectedId: Backend): Backend =>
  selectedId === 'claude' ? 'claude-acp' : 'claude'

export const shownInPicker = ({ id, ready }: EngineOption, selectedId: Backend): boolean =>
  id === selectedId || (ready === true && id !== 'codex-acp')

export const isCloudEngine = ({ id, where }: Pick<EngineOption, 'id' | 'where'>): boolean =>
  where ? where === 'cloud' : CLOUD_ORDER.includes(id)

export const hasLocalEngineNeedingSetup = (options: readonly EngineOption[]): boolean =>
  options.some(option => !isCloudEngine(option) && option.ready === false)

/** What an engine's entry in the readiness record says. */
export const isEngineReady = (entry: { ok: boolean; status?: string; auth?: boolean | null }): boolean =>
  entry.ok && entry.status !== 'missing' && entry.auth !== false

/** Only the sign-in is missing. It isn't looked at where the program wasn't found, doesn't start or is too old. */
export const isSignedOut = ({ auth, authDetail }: Partial<EngineReadiness> = {}): boolean =>
  auth === false && authDetail !== 'not checked'

interface SplitModels<Model> {
  current: Model[]
  older: Model[]
}

/** `current`: the newest of each family, and models without a family. */
export function splitClaudeModels<Model extends Pick<CatalogModel, 'id'>>(
  models: readonly Model[],
  selectedId?: string,
): SplitModels<Model> {
  const newest = new Map<string, number>()
  for (const { id } of models) {
    const { family, version } = claudeVersion(id)
    if (family) newest.set(family, Math.max(version, newest.get(family) ?? 0))
  }
  return split(models, ({ id }) => {
    const { family, version } = claudeVersion(id)
    return !family || version === newest.get(family) || id === selectedId
  })
}

/** `current`: the newest generation, and models without one. */
export function splitGptModels<Model extends Pick<CatalogModel, 'id'>>(
  models: readonly Model[],
  selectedId?: string,
): SplitModels<Model> {
  const majorOf = ({ id }: Pick<CatalogModel, 'id'>) =>
    Number(/^gpt-(\d+)(?:\.\d+)?(?:-|$)/.exec(id)?.[1] ?? -1)
  const newest = Math.max(-1, ...models.map(majorOf))
  return split(models, model => [-1, newest].includes(majorOf(model)) || model.id === selectedId)
}

function claudeVersion(id: string): { family?: string; version: number } {
  const [, family, major, minor = 0] =
    /^claude-(fable|opus|sonnet|haiku)-(\d+)(?:-(\d{1,2}))?(?:-\d{8})?$/.exec(id) ?? []
  return { family, version: Number(major) * 100 + Number(minor) }
}

const split = <Model>(
  models: readonly Model[],
  isCurrent: (model: Model) => boolean,
): SplitModels<Model> => ({
  current: models.filter(isCurrent),
  older: models.filter(model => !isCurrent(model)),
})

/** Unnamed options come last, as they came. */
function inOrder(options: EngineOption[], order: readonly string[]): EngineOption[] {
  const placeOf = ({ id }: EngineOption) => (order.includes(id) ? order.indexOf(id) : order.length)
  return options.sort((a, b) => placeOf(a) - placeOf(b))
}
