/**
 * The start of an engine outside of a tick. It begins only while its member's limit has room, and fails with the hold else.
 * Nobody tells what it cost, so it counts as an hour.
 */
import { randomUUID } from 'node:crypto'
import { messageOf, tellsOfMissingProgram } from '../../base/errors'
import { damagedFileNote } from '../damagedFiles'
import { reserveSpend, settleSpend } from './spendLedger'
import type { BudgetHold } from './spendPolicy'

const BOOKS_UNREADABLE =
  'Today’s spending can’t be checked. Try again, or set the spend limit anew in Manage teammate.'

export async function countedStart<Value>(
  root: string,
  member: string,
  start: () => Promise<Value>,
): Promise<Value> {
  const settle = await countStart(root, member)
  let hasStarted = true
  try {
    return await start()
  } catch (error) {
    // If the program is missing, no engine has started.
    hasStarted = !tellsOfMissingProgram(messageOf(error))
    throw error
  } finally {
    await settle({ hasStarted })
  }
}

/** For a start that nobody waits for. Reserves the money and answers the function that settles it, which never fails. */
export async function countStart(root: string, member: string) {
  const runId = randomUUID()
  // Who is billed for it isn't known either, so the general limit doesn't count it.
  const reservation = await reserveSpend(root, member, runId, undefined, { estimated: true })
  if (reservation.hold)
    throw Object.assign(new Error(await holdText(root, member, reservation)), { code: reservation.code })
  return async ({ hasStarted }: { hasStarted: boolean }): Promise<void> => {
    await settleSpend(root, member, runId, hasStarted ? null : 0).catch(() => {})
  }
}

/** Only a limit's reason is worded for the person. */
async function holdText(root: string, member: string, { code, reason }: BudgetHold): Promise<string> {
  if (code === 'budget_exceeded') return reason
  return (await damagedFileNote(root, member, code)) ?? BOOKS_UNREADABLE
}
