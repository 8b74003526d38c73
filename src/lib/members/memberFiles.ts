/** Where a project keeps its team. Slugs come checked (`identity.ts`). */
import { join } from 'node:path'
import { readFrontMatter } from '../base/text/frontMatter'
import { readTextOrEmpty } from '../projects/ownFiles'

export const teamFolder = (root: string): string => join(root, 'nuvro', 'team')

export const memberFolder = (root: string, slug: string): string => join(teamFolder(root), slug)

/** The file that makes a folder a member. */
export const memberProfilePath = (root: string, slug: string): string =>
  join(memberFolder(root, slug), 'MEMBER.md')

/** As its profile says, else its slug. */
export async function memberNameIn(root: string, slug: string): Promise<string> {
  const { fields, body } = readFrontMatter(await readTextOrEmpty(memberProfilePath(root, slug)))
  return fields.name || titleOf(body) || slug
}

/** The text of a markdown file's first top-level heading; empty without one. */
export const titleOf = (markdown: string): string => /^#[ \t]+(\S.*)$/m.exec(markdown)?.[1]?.trim() ?? ''
