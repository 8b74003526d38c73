/** The launch agent's state, with what the loop last did. */
import type { TeamHubLaunchAgentStatus } from '../../../../types'
import { type Fields, firstText, listOf, recordOf, textOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { pluralize } from '../../../base/text/pluralize'
import { latestTeamHubReceipt } from '../receipts'

export async function augmentTeamHubLaunchAgentStatus(
  root: string,
  status: Fields,
): Promise<TeamHubLaunchAgentStatus> {
  const [cadence, pass] = await Promise.all([
    latestTeamHubReceipt(root, 'team-hub-loop-cadence'),
    latestTeamHubReceipt(root, 'team-hub-loop-runner'),
  ])
  return {
    ok: false,
    installed: false,
    ...status,
    ...(cadence && { latestCadenceReceiptPath: cadence.receiptPath, ...cadenceFacts(cadence.payload) }),
    ...(pass && { latestHeartbeatReceiptPath: pass.receiptPath, ...heldLanes(listOf(pass.payload.skipped)) }),
  }
}

function cadenceFacts(receipt: Fields) {
  const lastSummary = listOf(receipt.ticks)
    .map(tick => recordOf(tick).summary)
    .findLast(isRecord)
  const count = (name: string) => Number(receipt[name] ?? lastSummary?.[name]) || 0
  return {
    latestCadenceOk: receipt.ok === true,
    latestCadenceCreatedAt: textOf(receipt.createdAt) || null,
    latestCadenceIntervalMinutes: Number(receipt.intervalMinutes) || null,
    latestCadenceRunnableCount: count('runnableCount'),
    latestCadenceExecutedCount: count('executedCount'),
    latestCadenceSelectedCount: count('selectedCount'),
  }
}

function heldLanes(lanes: unknown[]) {
  const count = lanes.length
  const reasons = lanes
    .slice(0, 3)
    .map(lane => firstText(recordOf(lane), ['label', 'nextCheckLine', 'state']) || 'blocked')
  return {
    latestHeartbeatBlockedCount: count,
    latestHeartbeatBlocker: count > 0 ? `${pluralize(count, 'held lane')}: ${reasons.join('; ')}` : null,
  }
}
