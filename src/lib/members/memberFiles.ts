/** Where a project keeps its team. Slugs come checked (`identity.ts`). */
import { join } from 'node:path'
import { pathExistsAsync } from '../base/files/fileProbes'
import { readFrontMatter } from '../base/text/frontMatter'
import { readTextOrEmpty } from '../projects/ownFiles'

export const teamFolder = (root: string): string => join(root, 'nuvro', 'team')

export const memberFolder = (root: string, slug: string): string => join(teamFolder(root), slug)

/** The file that makes a folder a member. */
export const memberProfilePath = (root: string, slug: string): string =>
  join(memberFolder(root, slug), 'MEMBER.md')

/** Those of `names` that are members. Chats leave their notes for Nuvro in a folder beside them. */
export async function onlyMembers(root: string, names: string[]): Promise<string[]> {
  const isMember = await Promise.all(names.map(name => pathExistsAsync(memberProfilePath(root, name))))
  return names.filter((_, index) => isMember[index])
}

/** As its profile says, else its slug. */
export async function memberNameIn(root: string, slug: string): Promise<string> {
  const { fields, body } = readFrontMatter(await readTextOrEmpty(memberProfilePath(root, slug)))
  return fields.name || titleOf(body) || slug
}

/** The text of a markdown file's first top-level heading; empty without one. */
export const titleOf = (markdown: string): string => /^#[ \t]+(\S.*)$/m.exec(markdown)?.[1]?.trim() ?? ''
