/**
 * The files without which a member can't start. A person or an engine may break one. Nothing here repairs it, since it may
 * still be made out by hand: the person reads which one it is, and what they can do.
 */
import { join, relative } from 'node:path'
import { createKeptReads } from '../base/files/keptReads'
import { memberFolder } from '../members/memberFiles'
import { readJsonStrict } from '../projects/ownFiles'
import { memberLoopFilePath, projectMemberLoopsStatePath } from './loopFiles'
import { spendPath } from './spend/spendFiles'

interface NeededFile {
  pathOf: (root: string, slug: string) => string
  /** The reasons of ticks that it may have held. */
  holds: RegExp
  wayOut: string
}

const NEEDED: NeededFile[] = [
  {
    pathOf: (root, slug) => join(memberFolder(root, slug), 'goals.json'),
    holds: /wake_failed$/,
    wayOut: 'Ask them to repair it, or delete it to begin anew.',
  },
  {
    pathOf: (root, slug) => memberLoopFilePath(root, slug, 'lock'),
    holds: /^member_already_running$/,
    wayOut: 'Delete it, unless they are at work in another program.',
  },
  {
    pathOf: spendPath,
    holds: /^accounting_corrupt$/,
    wayOut: 'Delete it to count today’s spending anew.',
  },
  {
    pathOf: projectMemberLoopsStatePath,
    holds: /^accounting_unreadable$/,
    wayOut: 'Set each teammate’s Keep working and spend limit again: that writes a new one.',
  },
]

/** Whether a file is damaged. Cached, as the team is listed again and again while few files change. */
const damage = createKeptReads(async path => {
  const read = await readJsonStrict(path)
  // What can't be read now may be readable in a moment, without having changed.
  return read.ok || read.corrupt ? { isDamaged: !read.ok } : null
}, 1000)

/** Undefined when all can be read. With a tick's `reason`, only files that may have caused it count. */
export async function damagedFileNote(
  root: string,
  slug: string,
  reason?: string | null,
): Promise<string | undefined> {
  for (const { pathOf, holds, wayOut } of NEEDED) {
    if (reason !== undefined && !holds.test(reason ?? '')) continue
    const path = pathOf(root, slug)
    const found = await damage.read(path)
    if (!found || found.isDamaged)
      return `The file ${relative(root, path)} ${found ? 'is damaged' : 'can’t be read'}. ${wayOut}`
  }
  return undefined
}
