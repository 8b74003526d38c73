/** From an engine's id to the command that starts it. */
import { listOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import { type AcpCommand, type AcpEngine, TARQUEN_ACP_ENGINES } from './engineTable'

export interface ResolvedEngine {
  engine: AcpEngine
  command: AcpCommand | null
}

export function resolveAcpEngineCommand(
  engineId: string,
  env: NodeJS.ProcessEnv,
  engines = TARQUEN_ACP_ENGINES,
): ResolvedEngine | null {
  const engine = getAcpEngine(engineId, engines)
  if (!engine) return null
  const setting = (suffix: 'CMD' | 'ARGS') =>
    env[acpEngineEnvKey(engine.id, suffix)] || env[acpEngineEnvKey(engine.registryId || engine.id, suffix)]

  const cmd = setting('CMD')
  if (cmd) return { engine, command: { cmd, args: argumentsIn(setting('ARGS') ?? '') } }
  const stub = engine.command && env.TARQUEN_SMOKE_OFFLINE_ENGINE
  return { engine, command: stub ? { cmd: stub, args: [] } : structuredClone(engine.command) }
}

/** A chat names an agent of the registry with `acp-registry:` before its id. */
function getAcpEngine(engineId: string, engines: readonly AcpEngine[]): AcpEngine | undefined {
  const wanted = normalizeAcpEngineId(engineId).replace(/^acp-registry:/, '')
  if (!wanted) return undefined
  return engines.find(({ id, registryId }) =>
    [id, registryId ?? ''].map(normalizeAcpEngineId).includes(wanted),
  )
}

const normalizeAcpEngineId = (id: string) => id.trim().toLowerCase()

function acpEngineEnvKey(id: string, suffix: string): string {
  const name = normalizeAcpEngineId(id).replace(/[^a-z0-9]+/g, '_')
  return `TARQUEN_ACP_${name.toUpperCase()}_${suffix}`
}

function argumentsIn(text: string): string[] {
  const json = jsonOf(text)
  return json === undefined ? text.split(/\s+/).filter(Boolean) : listOf(json).map(String)
}
