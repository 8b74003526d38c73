/**
 * Whose computer a project's link means: "your computer" is a different one for each account, and nobody's files may go
 * there unasked.
 */
import type { Project } from '../../types'
import { accountOwner } from '../backend/accountOwner'
import type { CloudFolderAccount } from './auto/targets'
import type { Computers } from './computers'
import { createCloudFolder, type LocalNeeds } from './engine/cloudFolder'

export interface OwnLinksNeeds {
  local: LocalNeeds
  computers: Pick<Computers, 'cloudFolderTarget'>
}

export function createOwnLinks({ local, computers }: OwnLinksNeeds) {
  /** Whether the signed-in person has linked the project. */
  return async function isOwnLink(
    { path: root, cloudFolder: link }: Project,
    signedIn: CloudFolderAccount,
  ): Promise<boolean> {
    if (!root || !link?.computerId) return false
    if (link.owner !== undefined) return link.owner === accountOwner(signedIn.account)
    // A link from an earlier version has no owner, but the saved state of a personal computer tells whose it is.
    if (link.computerId !== 'personal') return true
    const target = await computers.cloudFolderTarget(signedIn, link.computerId)
    if (!target.ok) return false
    const { api, binding } = target
    return (await createCloudFolder({ local, api }).status({ root, binding, ...link })) !== null
  }
}
