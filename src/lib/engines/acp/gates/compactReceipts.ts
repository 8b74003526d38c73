/**
 * What a window may see of the receipts that hold commands. A command could spend money or install software, so none
 * survives, not even inside another text: the window only learns that there is one. Nothing here fails on bad input.
 */
import type { AcpTestNow } from '../../../../types'
import { type Fields, finiteNumber, hasText, listOf, recordOf, textOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { clipText, collapseSpaces } from '../../../base/text/plainText'

const APPROVAL_FLAG =
  /--(?:confirm-paid-turn|confirm-install|allow-network-downloads|allow-file-urls|approve-live-proved)/i

export function acpSafeText(value: unknown, maxLength = 160): string | null {
  const text = collapseSpaces(typeof value === 'object' ? '' : String(value ?? '')).replace(/^fail: */i, '')
  if (!text || APPROVAL_FLAG.test(text) || /^npm run/i.test(text)) return null
  return clipText(text, maxLength, '...')
}

/** Each holds unless the receipt denies it. */
export const boundaryOf = (receipt: Fields) => ({
  noAgentStarted: receipt.noAgentStarted !== false,
  noInstallStarted: receipt.noInstallStarted !== false,
  noDownloadStarted: receipt.noDownloadStarted !== false,
  noPaidTurnsStarted: receipt.noPaidTurnsStarted !== false,
})

export const compactAcpTestNow = (value: unknown): AcpTestNow | null =>
  ifRecord(value, receipt => ({
    ok: receipt.ok === true,
    complete: receipt.complete === true,
    checkedAt: textOf(receipt.checkedAt) || null,
    ...boundaryOf(receipt),
    quickLiveTest: ifRecord(receipt.quickLiveTest, test => ({
      label: name(test.label),
      agentIds: names(test.agentIds),
      commandAvailable: hasText(test.command),
      approvalRequired: test.approvalRequired === true,
      mayStartPaidOrInteractiveTurns: test.mayStartPaidOrInteractiveTurns === true,
    })),
    afterLiveTestCommandsAvailable: listOf(receipt.afterLiveTestCommands).filter(hasText).length,
    allCurrentLiveProof: ifRecord(receipt.allCurrentLiveProof, currentStage),
    registryInstall: ifRecord(receipt.registryInstall, stage => ({
      ...currentStage(stage),
      approvalRequired: stage.approvalRequired === true,
      mayDownloadOrInstall: stage.mayDownloadOrInstall === true,
    })),
    futureAfterInstalls: ifRecord(receipt.futureAfterInstalls, stage => ({
      stageId: name(stage.stageId),
      count: countOf(stage.count),
      ...futureStep(stage),
    })),
    futureProductExposure: ifRecord(receipt.futureProductExposure, stage => ({
      stageId: name(stage.stageId),
      ...futureStep(stage),
    })),
    counts: ifRecord(receipt.counts, counts =>
      numbers(counts, ['liveTurns', 'installs', 'liveProved', 'approvedForDesktop', 'trustFailures']),
    ),
    trustFailures: names(receipt.trustFailures),
    proofBoundary: acpSafeText(receipt.proofBoundary, 260),
  }))

export const compactAcpPostApprovalRefresh = (value: unknown): Fields | null =>
  ifRecord(value, receipt => {
    const status = recordOf(receipt.status)
    const chain = recordOf(receipt.safeChain)
    const { noAgentStarted: _, ...boundary } = boundaryOf(receipt)
    const waitingChunks = listOf(status.waitingChunks ?? receipt.waitingChunks)
      .filter(isRecord)
      .map(chunk => ({ stageId: name(chunk.stageId), status: name(chunk.status), ...batchOf(chunk) }))
    return {
      ok: receipt.ok === true,
      action: name(receipt.action),
      mode: acpSafeText(receipt.mode, 80),
      checkedAt: textOf(receipt.checkedAt) || null,
      noApprovalCommandsExecuted: receipt.noApprovalCommandsExecuted !== false,
      ...boundary,
      refreshPrerequisites: receipt.refreshPrerequisites === true,
      status: {
        ...numbers(status, [
          'currentApprovalStages',
          'postHandoffEvidence',
          'partialPostHandoffEvidence',
          'refreshableEvidence',
          'pendingStages',
          'failedEvidence',
        ]),
        waitingChunks,
      },
      waitingChunks,
      safeChain: {
        eligible: chain.eligible === true,
        trigger: name(chain.trigger),
        ...numbers(chain, ['executed', 'failed']),
        unsafeStepCount: listOf(chain.unsafeStepCommands).length,
        failedSteps: listOf(chain.runs)
          .map(recordOf)
          .filter(run => run.ok === false)
          .slice(0, 10)
          .map(failedStep),
      },
      proofBoundary: acpSafeText(receipt.proofBoundary, 260),
    }
  })

const currentStage = (stage: Fields) => ({
  stageId: name(stage.stageId),
  count: countOf(stage.count),
  commandAvailable: listOf(stage.commands).some(hasText),
  alternatives: listOf(stage.alternatives)
    .filter(isRecord)
    .map(alternative => ({ ...batchOf(alternative), commandAvailable: hasText(alternative.command) })),
})

const futureStep = (stage: Fields) => ({
  commandAvailable: hasText(stage.command),
  blockedUntil: acpSafeText(stage.blockedUntil, 220),
})

const batchOf = ({ label, agentIds }: Fields) => ({
  label: name(label) ?? 'alternative',
  agentIds: names(agentIds),
})

const failedStep = (run: Fields) => ({
  id: name(run.id) ?? 'safe_step',
  status: countOf(run.status),
  stderrLines: textOf(run.stderr)
    .split('\n')
    .flatMap(line => acpSafeText(line, 120) ?? [])
    .slice(0, 6),
  error: acpSafeText(run.error, 120),
})

const ifRecord = <Compact>(value: unknown, compact: (record: Fields) => Compact): Compact | null =>
  isRecord(value) ? compact(value) : null

const name = (value: unknown) => acpSafeText(value, 100)

const names = (values: unknown) => listOf(values).flatMap(value => name(value) ?? [])

const countOf = (value: unknown) => (value === null ? 0 : finiteNumber(value))

const numbers = (record: Fields, fields: string[]) =>
  Object.fromEntries(fields.map(field => [field, finiteNumber(record[field]) ?? 0]))
