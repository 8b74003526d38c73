import type { NuvroTurnReceipt } from '../../../types'

interface MemberRun {
  needsUser?: { reason: string } | null
  receiptPath?: string
  status?: string
}

/** How a member's run went, in the form that the card of a turn reads. */
export function memberRunReceiptRef({
  needsUser,
  receiptPath: path,
  status,
}: MemberRun): NuvroTurnReceipt | undefined {
  const receipt = { schema: 'nuvro.turn_receipt.v1', path }
  if (needsUser)
    return { ...receipt, success: false, expectation: { level: 'fail', label: needsUser.reason } }
  if (!path) return undefined
  return status === 'unknown' ? { ...receipt, status } : { ...receipt, success: status !== 'stopped' }
}
