/** Which project a tick works in, and whether a receipt that it is told of is really there. */
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { trimmedTextOf } from '../base/json/fields'

/** The folder from which the person started it wins over a member of the same name beside the script. */
export const selectRepoRootForMember = (member: string, { cwd, appPath }: { cwd: string; appPath: string }) =>
  resolve(existsSync(join(cwd, 'nuvro/team', member, 'MEMBER.md')) ? cwd : appPath)

export function receiptEvidence(root: string, receiptPath: unknown) {
  const path = trimmedTextOf(receiptPath)
  if (!path) return { path: null, absolute_path: null, exists: null }
  const absolute_path = resolve(root, path)
  return { path, absolute_path, exists: existsSync(absolute_path) }
}
