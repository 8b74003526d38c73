/**
 * What the scripts of the team's loop share. Each ends with one line of JSON: its result on standard output, or its
 * failure on standard error, of which it also leaves a receipt.
 */
import { resolve } from 'node:path'
import { messageOf } from '../../src/lib/base/errors'
import { createGit } from '../../src/lib/base/process/git'
import { TEAM_NOT_TRUSTED } from '../../src/lib/security/folderTrust/folderTrust'
import { isOpenToTeam } from '../../src/lib/security/folderTrust/openToTeam'
import { pruneDaily } from '../../src/lib/teamHub/loop/pruneReceipts'
import { writeReceipt } from '../../src/lib/teamHub/loop/receipts'

export type HubArguments = ReturnType<typeof readHubArguments>

export function readHubArguments(args: string[], env = process.env) {
  const has = (flag: string) => args.includes(flag)
  /** The argument after the option, if any. */
  const text = (option: string) => (has(option) ? args[args.indexOf(option) + 1] : undefined)
  return {
    has,
    text,
    /** `otherwise` replaces 0 and non-numbers. */
    number: (option: string, otherwise: number) => Number(text(option)) || otherwise,
    projectPath: resolve(text('--project') ?? '.'),
    execute: has('--execute'),
    mode: has('--execute') ? 'execute' : 'dry-run',
    autonomyConfirmed: has('--confirm-autonomy-policy') || env.TEAM_HUB_AUTONOMY_CONFIRMED === '1',
  }
}

export function requireAutonomyConfirmation({ execute, autonomyConfirmed }: HubArguments): void {
  if (execute && !autonomyConfirmed)
    throw new Error('--execute requires --confirm-autonomy-policy or TEAM_HUB_AUTONOMY_CONFIRMED=1.')
}

/** Asked again: the folder may have changed, and the system starts its jobs without the application. */
export async function requireTrust({ execute, projectPath }: HubArguments): Promise<void> {
  if (execute && !(await isOpenToTeam(projectPath))) throw new Error(TEAM_NOT_TRUSTED)
}

/** Each run leaves receipts in the person's project, and may be the only one to clear old ones away. */
export const tidyRuns = ({ projectPath }: HubArguments): Promise<void> =>
  pruneDaily(
    projectPath,
    createGit(() => process.env),
  )

/** Answers the exit status. */
export async function tellFailure(
  given: HubArguments,
  kind: string,
  failure: unknown,
  more = {},
): Promise<1> {
  const error = messageOf(failure)
  const fields = { ok: false, ...more, autonomyConfirmed: given.autonomyConfirmed, error }
  // Even if the disk is full, the line below is printed.
  const receiptPath = await writeReceipt(given.projectPath, kind, fields).catch(() => null)
  console.error(JSON.stringify({ ok: false, error, receiptPath }))
  return 1
}
