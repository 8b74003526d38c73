/**
 * The start of an engine outside of a tick. It begins only while its member's limit has room, and fails with the hold else.
 * Nobody tells what it cost, so it counts as an hour.
 */
import { randomUUID } from 'node:crypto'
import { messageOf, tellsOfMissingProgram } from '../../base/errors'
import { reserveSpend, settleSpend } from './spendLedger'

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
  if (reservation.hold) throw Object.assign(new Error(reservation.reason), { code: reservation.code })
  return async ({ hasStarted }: { hasStarted: boolean }): Promise<void> => {
    await settleSpend(root, member, runId, hasStarted ? null : 0).catch(() => {})
  }
}
