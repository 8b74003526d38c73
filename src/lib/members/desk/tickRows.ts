/** A line in the desk for a run that no card tells of: one of the tool's own loop, or one made while the application was closed. */

import type { Message } from '../../../types'
import { type Fields, textOf } from '../../base/json/fields'
import { endingOf } from '../../memberRuns/receipt/tickEnding'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { TICK_ROW } from '../../threads/memberRooms'
import { memberDeskBackfillAllowed } from '../ticks/backfillRules'
import { memberTickReceiptFingerprint } from '../ticks/evidence'
import { memberTickRecentSincePerson } from '../ticks/repeats'
import { memberTickChatMessage } from '../ticks/tickLine'
import { type DeskThread, deskRowId } from './deskThread'
import type { DeskNeighbours } from './neighbours'
import { memberLatestReceiptForDeskThread, memberLoopReceiptTimestamp } from './tickReceipts'
import { timedMemberMainFsStep } from './timedStep'

export interface TickRowsNeeds {
  desk: Pick<DeskThread, 'appendMemberDeskMessageToThread'>
  neighbours: Pick<DeskNeighbours, 'alwaysOn'>
  logTelemetry: LogTelemetry
  now?: () => number
}

export function createTickRows({
  desk,
  neighbours: { alwaysOn },
  logTelemetry,
  now = Date.now,
}: TickRowsNeeds) {
  /** True when a row was written. */
  return async function appendMemberTickReceiptToThread(
    root: string,
    slug: string,
    incoming: Fields,
    { backfill = false } = {},
  ): Promise<boolean> {
    const receipt = memberLatestReceiptForDeskThread(incoming)
    const time = memberLoopReceiptTimestamp(receipt)
    // This run has a card.
    if (receipt.keep_working === true && alwaysOn.isMemberAlwaysOnArmed(root, slug)) return false
    const fingerprint = memberTickChatMessage(receipt) && memberTickReceiptFingerprint(receipt)
    if (!fingerprint) return false

    function buildMessage(stored: Message[]) {
      const { finished_at } = receipt
      if (finished_at && stored.some(({ meta }) => meta?.memberRun?.receiptFinishedAt === finished_at))
        return null
      if (endingOf(receipt).code === 'stopped' && isToldByCard(stored, receipt)) return null
      if (backfill && !memberDeskBackfillAllowed(stored, time)) return null
      const recentTicks = memberTickRecentSincePerson(stored)
      const line = memberTickChatMessage(receipt, { ...previousTick(stored), recentTicks })
      if (!line) return null
      const { statusLabel, text, blockedReason } = line
      const blocked = blockedReason ? { memberTickBlockedReason: blockedReason } : {}
      return { origin: 'task' as const, statusLabel, text, createdAt: time || now(), ...blocked }
    }

    const row = { messageId: deskRowId(TICK_ROW, slug, fingerprint), buildMessage, backend: 'member-loop' }
    // The receipt stays in the project, and the desk catches up when it is opened.
    return timedMemberMainFsStep(logTelemetry, 'member_tick_append', () =>
      desk.appendMemberDeskMessageToThread(root, slug, row),
    ).catch(() => false)
  }
}

/** A run that a quit has stopped writes its receipt later. By then its card may have ended, and the next run begun. */
function isToldByCard(stored: Message[], receipt: Fields): boolean {
  const begun = Date.parse(textOf(receipt.started_at))
  return stored.some(({ meta }) => {
    const { startedAt = Infinity, finishedAt } = meta?.memberRun ?? {}
    return startedAt <= begun && begun <= (finishedAt ?? Infinity)
  })
}

function previousTick(stored: Message[]) {
  const row = stored.findLast(({ id }) => id?.startsWith(TICK_ROW))
  return row?.statusLabel === 'Blocked' || row?.statusLabel === 'Stopped'
    ? { previousBlockedReason: row.memberTickBlockedReason ?? '', previousText: '' }
    : { previousBlockedReason: '', previousText: row?.text ?? '' }
}
