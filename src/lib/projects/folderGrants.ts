/** The folders that the person gave the application for good, as they are kept on the disk. */
import type { FolderAccessGrant } from '../../types'
import { isRecord } from '../base/json/json'

export interface FolderAccessStore {
  version: 1
  /** In the order in which the folders were first granted. */
  grants: FolderAccessGrant[]
}

export const emptyStore = (): FolderAccessStore => ({ version: 1, grants: [] })

/** Undefined for what is no store. */
export function folderAccessStoreIn(json: unknown): FolderAccessStore | undefined {
  if (!isRecord(json)) return undefined
  const grants = Array.isArray(json.grants) ? json.grants.filter(isGrant) : []
  return { version: 1, grants }
}

/** A folder that is granted again keeps the time of its first grant. */
export function addGrant(
  { grants }: FolderAccessStore,
  { resolvedPath, name, via }: { resolvedPath: string; name: string; via: FolderAccessGrant['via'] },
  now: number,
): FolderAccessStore {
  const known = grants.find(({ path }) => path === resolvedPath)
  const grantedAt = known?.grantedAt || new Date(now).toISOString()
  const grant = { path: resolvedPath, name, via, grantedAt }
  return { version: 1, grants: known ? grants.map(old => (old === known ? grant : old)) : [...grants, grant] }
}

export const removeGrant = ({ grants }: FolderAccessStore, path: string): FolderAccessStore => ({
  version: 1,
  grants: grants.filter(grant => grant.path !== path),
})

const isGrant = (entry: unknown): entry is FolderAccessGrant =>
  isRecord(entry) && typeof entry.path === 'string' && entry.path !== ''
