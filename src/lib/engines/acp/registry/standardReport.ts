/** What the workspace's tools report of the agents, and the summary file that they write from it. */
import { ACP_CLIENT_STANDARD, ACP_STANDARD_VERSION } from '../clientStandard'
import { type AcpEngine, SUPPORT_LEVELS, TARQUEN_ACP_ENGINES } from './engineTable'
import { buildAcpSupportMatrix, type Platform } from './registryAgents'

/** On the host from which those tools fetch it. */
const ACP_REGISTRY_URL = '/registry/v1/latest/registry.json'

const REQUIRED_ENGINES = ['devin', 'claude-acp', 'codex-acp', 'cursor-acp']
const REQUIRED_EVENTS = ['system_init', 'text_delta', 'assistant_blocks', 'tool_results', 'result', 'end']

export function acpStandardReport(entries: readonly unknown[], machine: Platform) {
  const engines = buildAcpSupportMatrix(entries, machine)
  return {
    ...validateAcpEngineCatalog(engines),
    standardVersion: ACP_STANDARD_VERSION,
    registryUrl: ACP_REGISTRY_URL,
    protocolVersion: ACP_CLIENT_STANDARD.protocolVersion,
    supportLevels: { ...SUPPORT_LEVELS },
    clientStandard: structuredClone(ACP_CLIENT_STANDARD),
    engines,
  }
}

export function acpRegistryCacheReport(report: ReturnType<typeof acpStandardReport>) {
  const { supportLevels: _levels, clientStandard: _standard, engines, ...summary } = structuredClone(report)
  const counts: Record<string, number> = {}
  for (const { supportLevel } of engines) counts[supportLevel] = (counts[supportLevel] ?? 0) + 1
  return {
    ...summary,
    autoInstall: false,
    safetyBoundary: 'Registry entries are metadata only until explicit install/auth/live-turn proof exists.',
    counts,
    engines: engines.map(({ priority: _, ...engine }) => {
      const { status, ...connection } = acpConnectionStatus(engine)
      return { ...engine, connectionStatus: status, ...connection }
    }),
  }
}

export function acpConnectionStatus({ id, supportLevel }: Pick<AcpEngine, 'id' | 'supportLevel'>) {
  const live = 'guarded live turn proof'
  const closed = { runnableThroughDesktop: false, exposedInDesktop: false }
  switch (supportLevel) {
    case SUPPORT_LEVELS.integrated:
      return { status: 'integrated', runnableThroughDesktop: true, exposedInDesktop: true, needsProof: [] }
    case SUPPORT_LEVELS.priorityCandidate:
      return {
        status: 'generic_bridge_ready',
        runnableThroughDesktop: true,
        exposedInDesktop: id === 'claude-acp' || id === 'codex-acp',
        needsProof: ['local auth readiness', live],
      }
    case SUPPORT_LEVELS.deferred:
      return {
        status: 'deferred',
        ...closed,
        needsProof: ['credential boundary proof', 'billing/refund proof', live],
      }
    default:
      return {
        status: 'metadata_only',
        ...closed,
        needsProof: ['explicit install approval', 'provider auth readiness', 'fake runtime proof', live],
      }
  }
}

export function validateAcpEngineCatalog(engines = TARQUEN_ACP_ENGINES, standard = ACP_CLIENT_STANDARD) {
  const ids = engines.map(({ id }) => id)
  const { fs, terminal } = standard.initialize.clientCapabilities
  const errors = [
    ...engines.flatMap((engine, index) => faultsOf(engine, ids.indexOf(engine.id) < index)),
    ...REQUIRED_ENGINES.map(id => !ids.includes(id) && `missing required ACP engine: ${id}`),
    standard.protocolVersion !== 1 && 'ACP protocolVersion must stay v1 until adapter migration',
    fs.readTextFile !== false && 'fs.readTextFile must default false',
    fs.writeTextFile !== false && 'fs.writeTextFile must default false',
    terminal !== false && 'terminal must default false',
    ...REQUIRED_EVENTS.map(
      type => !standard.eventContract.includes(type) && `event contract missing ${type}`,
    ),
  ].filter(error => typeof error === 'string')
  return { ok: errors.length === 0, errors }
}

function faultsOf(engine: AcpEngine, isRepeated: boolean): (string | false)[] {
  const { id, supportLevel, command } = engine
  const mustRun =
    supportLevel === SUPPORT_LEVELS.integrated || supportLevel === SUPPORT_LEVELS.priorityCandidate
  return [
    !id && 'engine missing id',
    isRepeated && `duplicate engine id: ${id}`,
    !Object.values<string>(SUPPORT_LEVELS).includes(supportLevel) &&
      `${id}: invalid supportLevel ${supportLevel}`,
    !engine.label && `${id}: missing label`,
    !engine.provider && `${id}: missing provider`,
    mustRun && !command && `${id}: runnable/priority engine missing command`,
    !!command &&
      !(command.cmd && Array.isArray(command.args)) &&
      `${id}: command must include cmd and args[]`,
    !engine.proof && `${id}: missing proof`,
    !engine.readiness?.length && `${id}: missing readiness checks`,
    !engine.standardAction && `${id}: missing standardAction`,
  ]
}
