/** Whether the lane's packet on the disk is the one in the status, with the same content. */
import { type Fields, textOf } from '../../../base/json/fields'
import { commitsIn } from '../../handoffs/standingApproval'
import { present } from '../../packet/wording'
import { summarize, texts, value } from '../../receipts/summaryFields'
import { loadReceiptFile, receiptSchema } from '../frame/receiptFiles'

const SCHEMA = receiptSchema('lane-packet')

const FROM_SUMMARY = {
  ...texts('generatedAt', 'status', 'sourceReadinessState'),
  preflightFreshness: value,
  ...texts('latestLaneIntegrationReceipt', 'targetBackendMasterSha'),
}

/** `summary` is the lane's entry in the status. */
export async function validateLanePacketReceipt(root: string, laneId: string, summary: Fields) {
  const receiptPath = textOf(summary.receiptPath) || null
  const file = receiptPath ? await loadReceiptFile(root, receiptPath) : null
  const blockers = file ? blockersOf(file, laneId, summary) : ['lane packet receiptPath is required']
  return {
    blockers,
    commits: commitsIn(file?.receipt?.lanePrs),
    lanePacket: {
      receiptPath,
      fileVerified: blockers.length === 0,
      declaredReceiptPath: file?.declaredReceiptPath ?? null,
      schema: file?.receipt?.schema ?? null,
      ...summarize(FROM_SUMMARY, summary),
    },
  }
}

function blockersOf(file: Awaited<ReturnType<typeof loadReceiptFile>>, laneId: string, summary: Fields) {
  const { receipt: packet, receiptPath, declaredReceiptPath: declared } = file
  if (!packet) return [`lane packet receipt file is missing or unreadable: ${file.error}`]
  return present(
    !declared && 'receiptPath is required inside receipt file',
    declared && declared !== receiptPath && 'receiptPath must match the current lane packet file',
    packet.schema !== SCHEMA && `schema must be ${SCHEMA}`,
    packet.laneId !== laneId && `laneId must be ${laneId}`,
    summary.status &&
      packet.status !== summary.status &&
      'status must match current company-shape lane status',
    'safeToAskHumanApproval' in packet &&
      Boolean(packet.safeToAskHumanApproval) !== Boolean(summary.safeToAskHumanApproval) &&
      'safeToAskHumanApproval must match current company-shape lane status',
    packet.safeToAct !== false && 'must preserve safeToAct=false',
    packet.externalActionsAllowed !== false && 'must preserve externalActionsAllowed=false',
  ).map(flaw => `lane packet ${flaw}`)
}
