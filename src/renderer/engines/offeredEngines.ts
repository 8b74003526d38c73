/** The engines that chats can be sent to. Each has a lane in the main process; one that comes later adds its row here. */
import type { Backend, CliReadiness } from '../../types'
import { engineDisplayLabel } from './engineNames'
import { type EngineOption, isEngineReady } from './enginePickerGroups'

const OFFERED: readonly { id: Backend; entry: keyof CliReadiness }[] = [
  { id: 'claude', entry: 'claude' },
  { id: 'codex', entry: 'codex' },
]

export const isOffered = (id: unknown): id is Backend => OFFERED.some(engine => engine.id === id)

export const engineOptions = (readiness: CliReadiness | undefined): EngineOption[] =>
  OFFERED.map(({ id, entry }) => ({
    id,
    label: engineDisplayLabel(id),
    ...readinessOf(readiness?.[entry]),
  }))

/** Somebody has to run the engines' programs before the readiness is known. */
export const isUnchecked = (options: readonly EngineOption[]): boolean =>
  options.some(({ ready }) => ready === undefined)

function readinessOf(
  entry: CliReadiness[keyof CliReadiness] | undefined,
): Pick<EngineOption, 'ready' | 'detail'> {
  if (!entry) return {}
  if (isEngineReady(entry)) return { ready: true }
  const isKnown = !('status' in entry) || entry.status !== 'unknown' || entry.auth === false
  return isKnown ? { ready: false, detail: entry.detail } : {}
}
