/** The engines that chats can be sent to. Each has a lane in the main process; one that comes later adds its row here. */
import { NUVRO2_DESKTOP_MODELS } from '../../lib/cloudEngine/tiers'
import type { Backend, CliReadiness } from '../../types'
import { onThisComputer } from '../ui/machine'
import { engineDisplayLabel } from './engineNames'
import { type EngineOption, isEngineReady, isSignedOut } from './enginePickerGroups'

/** `byPath`: a check can only find out where the engine's program lies, if it has one. */
const OFFERED: readonly { id: Backend; entry: keyof CliReadiness; byPath?: true }[] = [
  { id: 'claude', entry: 'claude' },
  { id: 'codex', entry: 'codex' },
  { id: 'claude-acp', entry: 'claude' },
  { id: 'codex-acp', entry: 'codex' },
  { id: 'cursor', entry: 'cursor', byPath: true },
  { id: 'antigravity', entry: 'antigravity', byPath: true },
  { id: 'grok', entry: 'grok', byPath: true },
  { id: 'devin', entry: 'devin', byPath: true },
  { id: 'muse', entry: 'muse' },
]

/** What is known of the backend. Without `modelIds` every tier counts as served. */
export interface CloudReadiness {
  signedIn: boolean
  modelIds?: readonly string[] | null
}

/** New chats can begin with it. */
export const isOffered = (id: unknown): id is Backend =>
  OFFERED.some(engine => engine.id === id) || NUVRO2_DESKTOP_MODELS.some(({ backend }) => backend === id)

/** The cloud engine's tiers and, for a project that lives in the cloud, its workspace. */
export function cloudEngineOptions(
  cloud: CloudReadiness | undefined,
  isCloudProject = false,
): EngineOption[] {
  const option = (id: Backend, isServed = true): EngineOption => ({
    id,
    label: engineDisplayLabel(id),
    ready: cloud?.signedIn && isServed,
    ...(!isServed && { detail: 'Not available right now' }),
    ...(cloud?.signedIn === false && { detail: 'Sign in to use it' }),
  })
  const tiers = NUVRO2_DESKTOP_MODELS.map(({ backend, model }) =>
    option(backend, cloud?.modelIds?.includes(model)),
  )
  return isCloudProject ? [...tiers, option('nuvro')] : tiers
}

/** Undefined for an engine that needs nothing on this computer, or before the first check. */
export function readinessEntryOf(id: Backend, readiness: CliReadiness | undefined) {
  const offered = OFFERED.find(engine => engine.id === id)
  return offered && readiness?.[offered.entry]
}

/** The engine only lacks a sign-in, and the settings have one for it. */
export function awaitsSignIn(id: Backend, readiness: CliReadiness | undefined): boolean {
  const entry = OFFERED.find(engine => engine.id === id)?.entry
  return (entry === 'claude' || entry === 'codex') && isSignedOut(readiness?.[entry])
}

export const engineOptions = (readiness: CliReadiness | undefined): EngineOption[] =>
  OFFERED.map(({ id, entry, byPath }) => ({
    id,
    label: engineDisplayLabel(id),
    ...readinessOf(readiness?.[entry], byPath),
  }))

/** May be proposed in place of another. Cursor is ready for whoever is signed in, also where its library can't run. */
export const canStepIn = ({ id, ready }: EngineOption): boolean => ready === true && id !== 'cursor'

/** The readiness of some engine is known only once its program has run. */
export const isUnchecked = (options: readonly EngineOption[]): boolean =>
  options.some(({ id, ready }) => ready === undefined && !OFFERED.find(row => row.id === id)?.byPath)

function readinessOf(
  entry: CliReadiness[keyof CliReadiness] | undefined,
  byPath = false,
): Pick<EngineOption, 'ready' | 'detail'> {
  if (!entry) return {}
  if (isEngineReady(entry)) return { ready: true }
  const isKnown = byPath || !('status' in entry) || entry.status !== 'unknown' || entry.auth === false
  return isKnown ? { ready: false, detail: onThisComputer(entry.detail ?? '') } : {}
}
