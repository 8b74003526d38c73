/** The teammates in a village. Unlike the team's own roster, this asks no backend and wakes no loop. */
import { lstat } from 'node:fs/promises'
import { join } from 'node:path'
import type { WorldMember } from '../../../types'
import { demand } from '../../base/errors'
import { type Fields, recordOf } from '../../base/json/fields'
import { FRONT_DOOR_SLUG } from '../../members/identity'
import { localMemberFromMemberFile } from '../../members/roster/memberRecord'
import {
  canonicalFolder,
  checkedDirectory,
  readOptionalContextFile,
  readWorldDirectory,
  readWorldFile,
  strictText,
} from '../safeRead'
import { isSlug, quotedLabel } from '../text'

const LARGEST_MEMBER_FILE = 16_384
const MOST_MEMBERS = 256

export async function readWorldRoster(folder: string) {
  const root = await canonicalFolder(folder)
  const entries = await readWorldDirectory(root, join(root, 'nuvro/team'))
  // The built-in assistant keeps its chat in the team's folder, even without a member file.
  const isOwnChat = await lstat(join(root, 'nuvro/team', FRONT_DOOR_SLUG, 'MEMBER.md')).then(
    () => false,
    () => true,
  )
  const slugs = entries
    .map(({ name }) => name)
    .filter(name => isSlug(name) && !(isOwnChat && name === FRONT_DOOR_SLUG))
  demand(slugs.length <= MOST_MEMBERS, 'The team is too large.')
  const found = await Promise.all(slugs.map(slug => readMember(root, slug).catch(() => null)))
  const members = found
    .flatMap(read => (read ? [read.member] : []))
    .sort((a, b) => a.name.localeCompare(b.name) || a.slug.localeCompare(b.slug))
  return { members, incomplete: members.length < slugs.length }
}

export async function readWorldMemberProfile(folder: string, { selection, includeContext }: Fields) {
  const { description, readText, confirm } = await openMember(folder, selection)
  demand(description !== null, 'The description cannot be shown.')
  if (includeContext !== true) return { description }
  const context = {
    soul: await readText('SOUL.md'),
    mission: await readText('MISSION.md'),
    goals: await readText('goals.md'),
  }
  demand((await confirm()).description === description, 'The description has changed.')
  return { description, context }
}

/** The texts on which a teammate's replies are based. No window gets them. */
export async function readWorldTalkProfile(folder: string, { selection }: Fields) {
  const { member, readText, confirm } = await openMember(folder, selection)
  const memberText = await readText('MEMBER.md', LARGEST_MEMBER_FILE)
  const nowText = await readText('now.md')
  demand(memberText, 'The member file is empty.')
  await confirm()
  return { member, memberText, nowText }
}

/** Fails unless the member is exactly the one that the window has shown. */
async function openMember(folder: string, selection: unknown) {
  const { slug, name, role } = recordOf(selection)
  demand(isSlug(slug) && typeof role === 'string' && (!role || quotedLabel(role, 100)), 'No member is named.')
  const root = await canonicalFolder(folder)
  const directory = await checkedDirectory(root, ['nuvro', 'team', slug])
  const confirm = async () => {
    const read = await readMember(root, slug)
    const isSame = read.member.name === quotedLabel(name, 100) && read.member.role === quotedLabel(role, 100)
    demand(isSame, 'The member has changed.')
    return read
  }
  const readText = (file: string, maxBytes?: number) =>
    readOptionalContextFile(directory, file, { root, maxBytes })
  return { ...(await confirm()), confirm, readText }
}

/** The description is null if the file has one that can't be shown. */
async function readMember(root: string, slug: string) {
  const bytes = await readWorldFile(root, join(root, 'nuvro/team', slug, 'MEMBER.md'), LARGEST_MEMBER_FILE)
  demand(!bytes.includes(0), 'That is no text.')
  const { name, role, description } = localMemberFromMemberFile({
    slug,
    raw: strictText(bytes).replaceAll('\r\n', '\n'),
  })
  const member: WorldMember = { slug, name: quotedLabel(name, 100), role: quotedLabel(role, 100) }
  demand(member.name, 'The name cannot be shown.')
  return { member, description: description ? quotedLabel(description, 220) || null : '' }
}
