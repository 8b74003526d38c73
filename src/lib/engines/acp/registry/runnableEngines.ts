/**
 * Which agents a chat may run: the built-in ones, and those of the registry's summary that have been approved. The files
 * are read at every turn, and none of them can fail one.
 */
import { readFile } from 'node:fs/promises'
import { isSwitchedOn } from '../../../application/settings'
import { codeOf, messageOf } from '../../../base/errors'
import type { LogTelemetry } from '../../../telemetry/logTelemetry'
import { approvedAgentsOf } from '../gates/approvedAgents'
import { readReceipt, receiptPathIn, stateFolderOf } from '../gates/stateFiles'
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
  const stateFile = (name: string, root = env.TARQUEN_CWD || appFolder) =>
    receiptPathIn(stateFolderOf(root), name)
  const paths = {
    summary: env.TARQUEN_ACP_REGISTRY_CACHE || stateFile('registry-summary'),
    overrides: env.TARQUEN_ACP_REGISTRY_COMMAND_OVERRIDES || stateFile('registry-command-overrides'),
    exposure: env.TARQUEN_ACP_PRODUCT_EXPOSURE || stateFile('product-exposure'),
  }

  /** The chat's project may approve an agent too. How one is started is never read from there. */
  async function loadAcpRegistryCacheEngines({
    includeUnapproved = false,
    project = '',
  } = {}): Promise<AcpEngine[]> {
    const summary = await readJson(paths.summary).catch(error => {
      // Installed copies have no summary.
      const isUsual = !env.TARQUEN_ACP_REGISTRY_CACHE && codeOf(error) === 'ENOENT'
      if (!isUsual)
        logTelemetry('acp_registry_cache_load_failed', { path: paths.summary, error: messageOf(error) })
    })
    if (!summary) return []
    const overrides = await readJson(paths.overrides).catch(() => [])
    const engines = acpEnginesFromRegistryCache(applyAcpRegistryCommandOverrides(summary, overrides).cache)
    if (includeUnapproved) return engines
    const exposures = project ? [paths.exposure, stateFile('product-exposure', project)] : [paths.exposure]
    const approved = (await Promise.all(exposures.map(readReceipt))).flatMap(approvedAgentsOf)
    return engines.filter(engine => approved.some(({ id }) => id === engine.id))
  }

  return {
    loadAcpRegistryCacheEngines,

    async resolveAcpRuntimeEngineCommand(engineId: string, project?: string): Promise<ResolvedEngine | null> {
      const includeUnapproved = isSwitchedOn(env.TARQUEN_ACP_ALLOW_REGISTRY_CACHE)
      const listed = await loadAcpRegistryCacheEngines({ includeUnapproved, project })
      const resolved = resolveAcpEngineCommand(engineId, env, [...listed, ...TARQUEN_ACP_ENGINES])
      if (resolved?.engine.id === 'antigravity' && resolved.command?.cmd === 'agy')
        resolved.command.cmd = await search.findAntigravityBinaryAsync()
      return resolved
    },
  }
}

const readJson = async (path: string): Promise<unknown> => JSON.parse(await readFile(path, 'utf8'))
