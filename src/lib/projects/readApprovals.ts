/**
 * Takes back that folders may be read. An approval may be kept under the folder's own path or under that of a link to
 * it, so both are compared.
 */
import { resolve } from 'node:path'
import type { ApprovedPaths } from '../security/approvedPaths'

export type ApprovedRoots = Pick<ApprovedPaths, 'sessionApprovedReadRoots' | 'canonicalExistingPathAsync'>

/** A path as it is written, and as its links lead. */
export const bothPathsOf = async (
  path: string,
  { canonicalExistingPathAsync }: Pick<ApprovedRoots, 'canonicalExistingPathAsync'>,
): Promise<string[]> => [resolve(path), await canonicalExistingPathAsync(path)]

export async function withdrawReadRoots(folders: readonly string[], approved: ApprovedRoots): Promise<void> {
  for (const root of approved.sessionApprovedReadRoots) {
    const paths = [root, ...(await bothPathsOf(root, approved))]
    if (paths.some(path => folders.includes(path))) approved.sessionApprovedReadRoots.delete(root)
  }
}
