/** Turns the connection gate's findings into the list of registry agents that chats may use. */
import { type Fields, listOf, recordOf, textOf } from '../../../base/json/fields'

export interface ExposureSources {
  gate: Fields
  /** Without it the receipt only shows what an approval would do. */
  approveLiveProved: boolean
  sources: { connectionGate: string; outputPath: string }
}

export function buildProductExposure({ gate, approveLiveProved, sources }: ExposureSources) {
  const checkedAt = new Date().toISOString()
  const agents = listOf(recordOf(gate.registryAgents).agents).map(recordOf)
  const having = (status: string) => agents.filter(agent => agent.liveProofStatus === status)
  const proved = having('live_proved')
  const approved = approveLiveProved ? proved : []
  const unproved = [...having('ready_for_confirmed_turn'), ...having('partial_live_proof')]
  const unmapped = having('not_connectable')

  const engines = recordOf(gate.connectedEngines)
  const cursor = compactAcpProductExposureEngine(engines['cursor-acp'])
  const sourceFreshness = freshnessOf(gate, sources.connectionGate, checkedAt)
  const { missingOrInvalidCheckedAt, staleSourceOrder, gateSourceFreshnessOk } = sourceFreshness
  const failures = [
    gate.ok !== true && { code: 'connection_gate_not_ok' },
    !sourceFreshness.ok && {
      code: 'source_receipts_not_fresh',
      missingOrInvalidCheckedAt,
      staleSourceOrder,
      gateSourceFreshnessOk,
    },
    cursor.exposedInDesktop && { code: 'cursor_acp_must_remain_deferred' },
    approveLiveProved && proved.length === 0 && { code: 'no_live_proved_agents_to_approve' },
  ].filter(failure => failure !== false)
  const ok = failures.length === 0

  return {
    ok,
    complete: ok && gate.complete === true && approveLiveProved && approved.length === agents.length,
    mode: approveLiveProved ? 'approved_live_proved' : 'preview',
    approvedLiveProved: approveLiveProved,
    checkedAt,
    noAgentStarted: true,
    sources,
    sourceFreshness,
    currentDesktopEngines: Object.entries(engines)
      .map(([id, engine]) => ({ id, ...compactAcpProductExposureEngine(engine) }))
      .filter(engine => engine.exposedInDesktop),
    registry: {
      total: agents.length,
      eligibleForApproval: proved.length,
      approvedForDesktop: approved.length,
      blockedByLiveProof: unproved.length,
      blockedByMapping: unmapped.length,
    },
    eligibleRegistryAgents: proved.map(agent => acpProductExposureRow(agent, false)),
    approvedRegistryAgents: approved.map(agent => acpProductExposureRow(agent, true)),
    blockedByLiveProof: unproved.map(agent => ({
      ...named(agent),
      liveProofStatus: agent.liveProofStatus,
      missingProof: listOf(agent.missingProof),
      nextCommand: acpProductExposureProofCommand(agent),
    })),
    blockedByMapping: unmapped.map(agent => ({
      ...named(agent),
      commandStatus: agent.commandStatus || null,
      npmPackageStatus: agent.npmPackageStatus || null,
      nextAction: agent.nextAction || 'map_distribution_auth_and_launcher_before_live_proof',
      missingProof: listOf(agent.missingProof),
    })),
    cursorAcp: {
      status: cursor.status,
      exposedInDesktop: cursor.exposedInDesktop,
      boundary: 'Cursor ACP stays deferred to the authorized Cursor local-run request/claim/complete lane.',
    },
    failures,
    proofBoundary:
      'Product exposure is manifest-gated. This command reads receipts only; it does not install packages, start agents, or run paid live turns.',
  }
}

function freshnessOf(gate: Fields, path: string, exposureCheckedAt: string) {
  const sourceCheckedAt = textOf(gate.checkedAt)
  const gateTime = Date.parse(sourceCheckedAt)
  const isUndated = Number.isNaN(gateTime)
  const isFromTheFuture = gateTime > Date.parse(exposureCheckedAt)
  const gateSourceFreshnessOk = recordOf(gate.sourceFreshness).ok === true
  const source = 'connectionGate'
  return {
    ok: !isUndated && !isFromTheFuture && gateSourceFreshnessOk,
    evidence:
      'Product exposure must be written from a fresh connection gate receipt with sourceFreshness.ok=true.',
    exposureCheckedAt,
    timestamps: { gate: sourceCheckedAt || null, exposure: exposureCheckedAt },
    gateSourceFreshnessOk,
    missingOrInvalidCheckedAt: isUndated ? [source] : [],
    staleSourceOrder: isFromTheFuture
      ? [
          {
            id: 'connectionGate_newer_than_product_exposure',
            source,
            path,
            sourceCheckedAt,
            exposureCheckedAt,
          },
        ]
      : [],
  }
}

function compactAcpProductExposureEngine(engine: unknown) {
  const { status, lane, exposedInDesktop } = recordOf(engine)
  return { status: status || 'unknown', lane: lane || null, exposedInDesktop: exposedInDesktop === true }
}

const acpProductExposureRow = (agent: Fields, isApproved: boolean) => ({
  ...named(agent),
  liveProofStatus: agent.liveProofStatus,
  enablementStatus: agent.enablementStatus || null,
  productExposure: isApproved
    ? 'approved_for_desktop_manifest'
    : agent.productExposure || 'requires_explicit_product_approval',
  approvedForDesktop: isApproved,
  runtimeEngineId: agent.id,
  runtimeBoundary:
    'Registry command resolution remains manifest-gated; no agent is auto-installed or started by this manifest.',
  proofLanes: agent.proofLanes || { shared: false, desktop: false },
})

const acpProductExposureProofCommand = ({ id, nextCommands }: Fields) =>
  listOf(nextCommands)[0] ||
  `npm run acp:live-proof-queue -- --engine ${textOf(id)} --confirm-paid-turn --continue-on-fail --resume --write`

const named = ({ id, label }: Fields) => ({ id, label: label || id })
