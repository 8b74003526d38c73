/** The engines that chats can be sent to. Each has a lane in the main process; one that comes later adds its row here. */
import type { Backend, CliReadiness } from '../../types'
import { engineDisplayLabel } from './engineNames'
import { type EngineOption, isEngineReady } from './enginePickerGroups'

/** Of an engine `byPath` no check finds out more than where its program lies. */
const OFFERED: readonly { id: Backend; entry: keyof CliReadiness; byPath?: true }[] = [
  { id: 'claude', entry: 'claude' },
  { id: 'codex', entry: 'codex' },
  { id: 'claude-acp', entry: 'claude' },
  { id: 'codex-acp', entry: 'codex' },
  { id: 'antigravity', entry: 'antigravity', byPath: true },
  { id: 'grok', entry: 'grok', byPath: true },
  { id: 'devin', entry: 'devin', byPath: true },
]

export const isOffered = (id: unknown): id is Backend => OFFERED.some(engine => engine.id === id)

export const engineOptions = (readiness: CliReadiness | undefined): EngineOption[] =>
  OFFERED.map(({ id, entry, byPath }) => ({
    id,
    label: engineDisplayLabel(id),
    ...readinessOf(readiness?.[entry], byPath),
  }))

/** Somebody has to run the engines' programs before the readiness is known. */
export const isUnchecked = (options: readonly EngineOption[]): boolean =>
  options.some(({ id, ready }) => ready === undefined && !OFFERED.find(row => row.id === id)?.byPath)

function readinessOf(
  entry: CliReadiness[keyof CliReadiness] | undefined,
  byPath = false,
): Pick<EngineOption, 'ready' | 'detail'> {
  if (!entry) return {}
  if (isEngineReady(entry)) return { ready: true }
  const isKnown = byPath || !('status' in entry) || entry.status !== 'unknown' || entry.auth === false
  return isKnown ? { ready: false, detail: entry.detail } : {}
}
