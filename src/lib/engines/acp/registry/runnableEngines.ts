/**
 * Which agents a chat may run: the built-in ones, and those of the registry's summary that have been approved. The files
 * are read at every turn, and none of them can fail one.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isSwitchedOn } from '../../../application/settings'
import { codeOf, messageOf } from '../../../base/errors'
import { listOf, recordOf } from '../../../base/json/fields'
import type { LogTelemetry } from '../../../telemetry/telemetryLog'
import { type ResolvedEngine, resolveAcpEngineCommand } from './engineCommand'
import { type AcpEngine, TARQUEN_ACP_ENGINES } from './engineTable'
import { acpEnginesFromRegistryCache, applyAcpRegistryCommandOverrides } from './registrySummary'

export interface RunnableEnginesNeeds {
  env: NodeJS.ProcessEnv
  appFolder: string
  logTelemetry: LogTelemetry
  search: { findAntigravityBinaryAsync(): Promise<string> }
}

export type RunnableEngines = ReturnType<typeof createRunnableEngines>

export function createRunnableEngines({ env, appFolder, logTelemetry, search }: RunnableEnginesNeeds) {
  const stateFile = (name: string) => join(env.TARQUEN_CWD || appFolder, '.nuvro/state', name)
  const paths = {
    summary: env.TARQUEN_ACP_REGISTRY_CACHE || stateFile('acp-registry-summary.json'),
    overrides: env.TARQUEN_ACP_REGISTRY_COMMAND_OVERRIDES || stateFile('acp-registry-command-overrides.json'),
    exposure: env.TARQUEN_ACP_PRODUCT_EXPOSURE || stateFile('acp-product-exposure.json'),
  }

  async function loadAcpRegistryCacheEngines({ includeUnapproved = false } = {}): Promise<AcpEngine[]> {
    const summary = await readJson(paths.summary).catch(error => {
      // An installed application has none.
      const isUsual = !env.TARQUEN_ACP_REGISTRY_CACHE && codeOf(error) === 'ENOENT'
      if (!isUsual)
        logTelemetry('acp_registry_cache_load_failed', { path: paths.summary, error: messageOf(error) })
    })
    if (!summary) return []
    const overrides = await readJson(paths.overrides).catch(() => [])
    const engines = acpEnginesFromRegistryCache(applyAcpRegistryCommandOverrides(summary, overrides).cache)
    if (includeUnapproved) return engines
    const approved = approvedAgentIds(await readJson(paths.exposure).catch(() => undefined))
    return engines.filter(({ id }) => approved.includes(id))
  }

  return {
    loadAcpRegistryCacheEngines,

    async resolveAcpRuntimeEngineCommand(engineId: string): Promise<ResolvedEngine | null> {
      const includeUnapproved = isSwitchedOn(env.TARQUEN_ACP_ALLOW_REGISTRY_CACHE)
      const listed = await loadAcpRegistryCacheEngines({ includeUnapproved })
      const resolved = resolveAcpEngineCommand(engineId, env, [...listed, ...TARQUEN_ACP_ENGINES])
      if (resolved?.engine.id === 'antigravity' && resolved.command?.cmd === 'agy')
        resolved.command.cmd = await search.findAntigravityBinaryAsync()
      return resolved
    },
  }
}

function approvedAgentIds(exposure: unknown): string[] {
  const { ok, approvedLiveProved, noAgentStarted, sourceFreshness, approvedRegistryAgents } =
    recordOf(exposure)
  const isTrusted = [ok, approvedLiveProved, noAgentStarted, recordOf(sourceFreshness).ok].every(
    is => is === true,
  )
  if (!isTrusted) return []
  return listOf(approvedRegistryAgents)
    .map(recordOf)
    .filter(
      agent =>
        agent.id &&
        agent.approvedForDesktop === true &&
        agent.liveProofStatus === 'live_proved' &&
        agent.productExposure === 'approved_for_desktop_manifest',
    )
    .map(({ id }) => String(id))
}

const readJson = async (path: string): Promise<unknown> => JSON.parse(await readFile(path, 'utf8'))
