/** Which agents that speak the Agent Client Protocol are connected, proved and offered, read from their receipts. */
import type { Result } from './result'

export interface AcpConnectionStatus {
  ok: boolean
  complete: boolean
  checkedAt?: string | null
  noPaidTurnsStarted?: boolean
  /** Paths of the receipts that the status was read from. */
  source?: string
  productExposureSource?: string
  approvalPacketSource?: string
  approvalProgressSource?: string
  postApprovalRefreshSource?: string
  testNowSource?: string
  connectedEngines: Record<string, AcpConnectedEngine>
  registry: Record<string, unknown>
  registryAgents: {
    counts: Record<string, number>
    agents: AcpRegistryAgent[]
    proofBoundary?: string | null
  }
  productExposure?: Record<string, unknown> | null
  approvalPacket?: { stages?: AcpApprovalStage[]; [detail: string]: unknown } | null
  approvalProgress?: Record<string, unknown> | null
  postApprovalRefresh?: Record<string, unknown> | null
  testNow?: AcpTestNow | null
  confirmedLiveProof?: unknown
  missingConfirmedLiveTurns?: unknown[]
  proofBoundary?: string | null
  failures?: unknown[]
  error?: string
}

export interface AcpConnectedEngine {
  status?: string
  lane?: string | null
  exposedInDesktop?: boolean
  strictComplete?: boolean
  paidReceipt?: unknown
  [detail: string]: unknown
}

export interface AcpRegistryAgent {
  id: string
  label?: string
  nextCommands?: string[]
  installPlan?: {
    installCommand?: string
    preflightStatus?: string
    archiveReachability?: { status?: string }
    archiveKind?: string
    expectedCommandPath?: string
    [detail: string]: unknown
  }
  [detail: string]: unknown
}

/** A step that waits for the person's approval. */
export interface AcpApprovalStage {
  id: string
  approvalRequired?: boolean
  futureApprovalRequired?: boolean
  count?: number
  currentEligible?: boolean | number
  command?: string
  commands?: string[]
  alternativeCommands?: { label?: string; command?: string; agentIds?: string[] }[]
  blockedUntil?: string
  purpose?: string
  [detail: string]: unknown
}

/** What could be tried right now. It names no command, only whether there is one. */
export interface AcpTestNow {
  ok: boolean
  complete: boolean
  checkedAt: string | null
  noAgentStarted: boolean
  noInstallStarted: boolean
  noDownloadStarted: boolean
  noPaidTurnsStarted: boolean
  [detail: string]: unknown
}

export interface AcpTestNowRefreshResult {
  ok: boolean
  refresh?: {
    ok: boolean
    checkedAt?: string | null
    outputPath?: string
    durationMs?: number
    exitCode?: number | null
    timedOut?: boolean
    noAgentStarted?: boolean
    noInstallStarted?: boolean
    noDownloadStarted?: boolean
    noPaidTurnsStarted?: boolean
    testNow?: AcpTestNow | null
    error?: string | null
  }
  testNow?: AcpTestNow | null
  status?: AcpConnectionStatus
  error?: string
  code?: string
}

export type AcpProductExposureRefreshResult = Result<{
  exposure?: Record<string, unknown>
  status?: AcpConnectionStatus
}>
