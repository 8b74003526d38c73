/** The two receipts that a lane's packet is based on. A problem with one is a blocker, never an error. */
import { listOf } from '../../../base/json/fields'
import { present } from '../../packet/wording'
import { receiptFilesNewestFirst, receiptPrefix } from '../../receipts/discovery'
import { summarize, text, texts } from '../../receipts/summaryFields'
import { loadReceiptFile, receiptSchema } from '../frame/receiptFiles'
import type { StepRun } from '../frame/step'
import { CLEAN } from '../laneIntegration/trial'

export type LaneIntegrationSummary = Awaited<ReturnType<typeof readLaneIntegration>>

export async function readPreflight(root: string, path: string | null) {
  if (path) return loadReceiptInfo(root, path, 'latest preflight', 'preflight')
  const blockers = ['latest preflight receiptPath is required']
  return { receipt: null, receiptPath: null, declaredReceiptPath: null, fileVerified: false, blockers }
}

/** From the newest file, valid or not: an older proof must not replace a newer run. Null without a file. */
export async function readLaneIntegration(run: StepRun, laneId: string, masterSha: string | null) {
  const path = run.given.path('--fixture-lane-integration') ?? (await latestJsonReceiptPath(run, laneId))
  if (!path) return null
  const { receipt, blockers, ...file } = await loadReceiptInfo(
    run.root,
    path,
    'lane integration',
    'lane-integration',
  )
  const proof = summarize(
    texts('reportPath', 'laneId', 'status', 'targetBackendMasterSha', 'latestPreflightBackendMasterSha'),
    receipt,
  )
  return {
    ...summarize(texts('schema', 'generatedAt'), receipt),
    ...file,
    ...proof,
    // The receipt only compares itself with its own preflight. Master may have moved since.
    currentWithLatestPreflight:
      file.fileVerified &&
      Boolean(receipt?.currentWithLatestPreflight) &&
      masterSha !== null &&
      proof.targetBackendMasterSha === masterSha,
    localIntegrationClean: proof.status === CLEAN,
    worktreePath: text(receipt?.worktreePath),
    blockers: receipt ? listOf(receipt.blockers) : blockers,
    receiptFileBlockers: blockers,
  }
}

async function latestJsonReceiptPath({ root, given }: StepRun, laneId: string) {
  if (given.text('--fixture-status')) return null
  const [newest] = await receiptFilesNewestFirst(root, receiptPrefix(`lane-integration-${laneId}`))
  return newest?.file
}

async function loadReceiptInfo(root: string, path: string, label: string, kind: string) {
  const { receipt, receiptPath, declaredReceiptPath, error } = await loadReceiptFile(root, path)
  const schema = receiptSchema(kind)
  const blockers = receipt
    ? present(
        !declaredReceiptPath && `${label} receiptPath is required inside receipt file`,
        declaredReceiptPath &&
          declaredReceiptPath !== receiptPath &&
          `${label} receiptPath must match the loaded receipt file`,
        receipt.schema !== schema && `${label} schema must be ${schema}`,
      )
    : [`${label} receipt file is missing or unreadable: ${error}`]
  return { receipt, receiptPath, declaredReceiptPath, fileVerified: blockers.length === 0, blockers }
}
