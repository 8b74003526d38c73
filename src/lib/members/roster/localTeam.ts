/** The members in a project's folder. Nothing is remembered: people and engines edit these files at any time. */
import { join } from 'node:path'
import type { ProjectTeamMember } from '../../../types'
import { codeOf } from '../../base/errors'
import { listProjectNuvroDirs } from '../../docs/projectNotes/subjectFolders'
import { readText } from '../../projects/ownFiles'
import { memberFolder } from '../memberFiles'
import { localMemberFromMemberFile } from './memberRecord'

/** Facts about a member beyond its files. A failing supplier fails the list. */
export interface MemberSuppliers {
  loopStatusForSlug?: (slug: string) => unknown
  alwaysOnForSlug?: (slug: string) => unknown
}

export const listLocalMemberSlugsForProject = (root: string): Promise<string[]> =>
  listProjectNuvroDirs(root, 'team')

export async function readLocalProjectTeam(
  root: string,
  suppliers: MemberSuppliers = {},
): Promise<ProjectTeamMember[]> {
  const slugs = await listLocalMemberSlugsForProject(root)
  const members = await Promise.all(slugs.map(slug => readMember(root, slug, suppliers)))
  return members.filter((member): member is ProjectTeamMember => Boolean(member?.slug))
}

async function readMember(root: string, slug: string, suppliers: MemberSuppliers) {
  const read = (file: string) => readText(join(memberFolder(root, slug), file))
  const raw = await read('MEMBER.md').catch(() => null)
  if (raw === null) return null
  const [nowRaw, missionRaw] = await Promise.all([
    read('now.md').catch(() => ''),
    read('MISSION.md').catch(error => (codeOf(error) === 'ENOENT' ? '' : undefined)),
  ])
  return localMemberFromMemberFile({
    slug,
    raw,
    nowRaw,
    missionRaw,
    missionKnown: missionRaw !== undefined,
    loopStatus: await suppliers.loopStatusForSlug?.(slug),
    alwaysOn: await suppliers.alwaysOnForSlug?.(slug),
  })
}
