/**
 * While the application is closed nobody keeps the member's record, and yet a row of failures must rest as long as when
 * it is open. So the receipts of those runs are read on top of the record that the application left.
 */
import { join } from 'node:path'
import type { ProjectMemberAlwaysOnState } from '../../../types'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { sortedBy } from '../../base/lists'
import { readdir } from '../../projects/ownFiles'
import { readProjectJson } from '../../projects/projectJson'
import { runsFolder } from '../../projects/runsFolder'
import {
  applyKeepWorkingOutcome,
  type KeepWorkingState,
  keepWorkingOutcome,
  keepWorkingStateOf,
} from '../alwaysOn/keepWorkingRecord'
import { decideKeepWorkingTick, type KeepWorkingBackoff } from '../alwaysOn/policy'
import { readMemberSteeringItems } from '../alwaysOn/steering'
import { memberInputFingerprint } from '../batch/inputFingerprint'
import { tickOfReceipt } from '../receipt/tickReceipt'

/** After as many failures, the rest doesn't grow any more. */
const MOST_READ = 10

type Row = Pick<ProjectMemberAlwaysOnState, 'keepWorking' | 'intervalMinutes'>

/** Null for a member whose next run may begin. */
export async function backgroundRest(
  project: string,
  slug: string,
  { keepWorking, intervalMinutes }: Row,
  now = Date.now(),
): Promise<KeepWorkingBackoff | null> {
  const known = keepWorkingStateOf(keepWorking)
  const receipts = await receiptsSince(project, slug, Date.parse(known.lastOutcomeAt) || 0)
  const steeringItems = await readMemberSteeringItems(project, slug)
  // The last run has seen what is open now, unless something has changed since it began.
  const seenBy = receipts.at(-1)?.input_fingerprint
  const isSeen = seenBy !== undefined && seenBy === (await memberInputFingerprint(project, slug))
  const record = receipts.reduce<KeepWorkingState>((before, receipt) => {
    const outcome = keepWorkingOutcome(receipt)
    if (!outcome) return before
    const fingerprint = textOf(receipt.useful_fingerprint)
    const seen = { fingerprint, steeringItems: isSeen ? steeringItems : [] }
    return applyKeepWorkingOutcome(before, outcome, textOf(receipt.finished_at), seen)
  }, known)
  const facts = { on: true, hasActiveRun: false, budgetHold: null, intervalMinutes, now }
  return decideKeepWorkingTick({ ...facts, keepWorking: record, steeringItems }).backoff ?? null
}

/** The oldest first. */
async function receiptsSince(project: string, slug: string, since: number): Promise<Fields[]> {
  const folder = runsFolder(project)
  const names = await readdir(folder).catch(() => [])
  const ticks = names.flatMap(name => {
    const tick = tickOfReceipt(name)
    return tick?.slug === slug && tick.at > since ? { name, at: tick.at } : []
  })
  const newest = sortedBy(ticks, ({ at }) => at).slice(-MOST_READ)
  return Promise.all(newest.map(({ name }) => readProjectJson(project, join(folder, name)).then(recordOf)))
}
