/** What a workspace's own tools leave in `.nuvro/state` once they have proved the registry agent "Sprout". */
import {
  acpRegistryCacheReport,
  acpStandardReport,
} from '../../../src/lib/engines/acp/registry/standardReport'

const UNTOUCHED = { ok: true, noAgentStarted: true, noInstallStarted: true, noPaidTurnsStarted: true }
const proof = (agent: string) => `npm run acp:live-proof-queue -- --engine ${agent} --confirm-paid-turn`

export const gateReceipt = {
  ok: true,
  checkedAt: '2025-01-01T08:00:00.000Z',
  sourceFreshness: { ok: true },
  connectedEngines: {
    devin: { status: 'connected', lane: 'devin', exposedInDesktop: true },
    'claude-acp': { status: 'live_proved', lane: 'acp', exposedInDesktop: true },
    'cursor-acp': { status: 'deferred' },
  },
  registryAgents: {
    agents: [
      { id: 'registry:sprout', label: 'Sprout', liveProofStatus: 'live_proved' },
      { id: 'registry:trowel', label: 'Trowel', liveProofStatus: 'ready_for_confirmed_turn' },
    ],
  },
}

export const approvalBrief = {
  ...UNTOUCHED,
  schema: 'nuvro.acp_approval_brief.v1',
  counts: { liveProved: 1 },
}

export const approvalNext = {
  ...UNTOUCHED,
  noDownloadStarted: true,
  trustFailures: [],
  counts: { missingConfirmedLiveTurns: 3 },
  currentApprovalStages: [
    {
      id: 'confirmed_live_proof_current_queue',
      command: proof('all'),
      commands: [proof('all')],
      alternativeCommands: [
        { command: proof('all') },
        { label: 'priority_candidates', command: proof('trowel'), agentIds: ['trowel'] },
      ],
    },
  ],
}

/** By their paths below the workspace. */
export const workspaceReceipts = {
  '.nuvro/state/acp-connection-gate.json': gateReceipt,
  '.nuvro/state/acp-approval-brief.json': approvalBrief,
  '.nuvro/state/acp-approval-next.json': approvalNext,
}

/** For the file that TARQUEN_ACP_REGISTRY_CACHE names. TARQUEN_ACP_REGISTRY_SPROUT_CMD says what to start. */
export const registrySummary = acpRegistryCacheReport(
  acpStandardReport([{ id: 'sprout', name: 'Sprout' }], { platform: 'linux', arch: 'x64' }),
)
