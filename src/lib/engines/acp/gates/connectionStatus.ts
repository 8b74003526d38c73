import type { AcpConnectionStatus, AcpRegistryAgent } from '../../../../types'
import { hasText, listOf, recordOf, textOf } from '../../../base/json/fields'
import { soundFields } from '../../../base/json/soundFields'
import { compactAcpPostApprovalRefresh, compactAcpTestNow } from './compactReceipts'
import { readReceipt, receiptPathIn, stateFolderOf } from './stateFiles'

/** What is left of a status when there is no gate to read. */
export const nothingConnected = (error: string): AcpConnectionStatus => ({
  ok: false,
  complete: false,
  connectedEngines: {},
  registry: {},
  registryAgents: { counts: {}, agents: [] },
  productExposure: null,
  approvalPacket: null,
  approvalProgress: null,
  testNow: null,
  confirmedLiveProof: null,
  missingConfirmedLiveTurns: [],
  error,
})

/** One record over all the receipts of a workspace. */
export async function readConnectionStatus(root: string): Promise<AcpConnectionStatus> {
  const pathOf = (name: string) => receiptPathIn(stateFolderOf(root), name)
  const sources = {
    source: pathOf('connection-gate'),
    productExposureSource: pathOf('product-exposure'),
    approvalPacketSource: pathOf('approval-packet'),
    approvalProgressSource: pathOf('approval-progress'),
    postApprovalRefreshSource: pathOf('post-approval-refresh'),
    testNowSource: pathOf('test-now'),
  }
  const [gate, productExposure, approvalPacket, approvalProgress, refresh, testNow] = await Promise.all(
    Object.values(sources).map(readReceipt),
  )
  const receipts = {
    productExposure,
    approvalPacket,
    approvalProgress,
    postApprovalRefresh: compactAcpPostApprovalRefresh(refresh),
    testNow: compactAcpTestNow(testNow),
  }
  if (!gate) {
    const advice =
      'ACP connection gate receipt not found. Run npm run acp:connection-gate from this workspace.'
    return { ...nothingConnected(advice), ...sources, ...receipts }
  }

  const { counts, agents, proofBoundary } = recordOf(gate.registryAgents)
  return {
    ok: gate.ok === true,
    complete: gate.complete === true,
    checkedAt: textOf(gate.checkedAt) || null,
    noPaidTurnsStarted: gate.noPaidTurnsStarted !== false,
    ...sources,
    connectedEngines: Object.fromEntries(
      Object.entries(recordOf(gate.connectedEngines)).map(([id, engine]) => [
        id,
        soundFields(recordOf(engine), { status: 'string', label: 'string' }),
      ]),
    ),
    registry: recordOf(gate.registry),
    registryAgents: {
      counts: recordOf(counts) as Record<string, number>,
      agents: listOf<AcpRegistryAgent>(agents).filter(agent => hasText(recordOf(agent).id)),
      proofBoundary: textOf(proofBoundary) || null,
    },
    ...receipts,
    confirmedLiveProof: gate.confirmedLiveProof ?? null,
    missingConfirmedLiveTurns: listOf(gate.missingConfirmedLiveTurns),
    proofBoundary: textOf(gate.proofBoundary) || null,
    failures: listOf(gate.failures),
  }
}
