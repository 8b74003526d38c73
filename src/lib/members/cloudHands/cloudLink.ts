/** The one cloud business that a member may work on. It stands in the member's profile and is read anew for every call. */
import { join } from 'node:path'
import { readFrontMatter } from '../../base/text/frontMatter'
import { readTextOrEmpty } from '../../projects/ownFiles'
import { memberFolder, memberProfilePath } from '../memberFiles'

/** The slug of a business, or of a member linked to one. */
export const CLOUD_SLUG = /^[a-z\d][a-z\d-]{0,62}$/
const WORKSPACE_ID = /^[a-z\d-]{1,64}$/i

export interface MemberCloudLink {
  business: string
  /** Empty for the business's own. */
  workspace: string
}

export async function readMemberCloudLink(root: string, member: string): Promise<MemberCloudLink | null> {
  const { block } = readFrontMatter(await readTextOrEmpty(memberProfilePath(root, member)))
  const valueOfKey = (key: string) =>
    new RegExp(String.raw`^${key}:\s*["']?([^"'\s#]+)["']?\s*$`, 'm').exec(block ?? '')?.[1] ?? ''
  const [business, workspace] = [valueOfKey('cloud'), valueOfKey('cloud_workspace')]
  return CLOUD_SLUG.test(business)
    ? { business, workspace: WORKSPACE_ID.test(workspace) ? workspace : '' }
    : null
}

/** Where the owner sees what the member did there. */
export const memberCloudLogPath = (root: string, member: string): string =>
  join(memberFolder(root, member), 'cloud-log.jsonl')
