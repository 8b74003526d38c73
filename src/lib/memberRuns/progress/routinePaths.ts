/** The files that a member writes about itself as it goes. Changing them is no work, and leaving them dirty no blocker. */
import { posix } from 'node:path'

const STATE_FILES = [
  'goals.json',
  'goals.md',
  'now.md',
  'feedback.md',
  'chat.md',
  'lessons.md',
  'learning-focus.json',
  'learning-scorecards.jsonl',
  'questions.jsonl',
  'sources.json',
]
const STATE_FOLDER = /^(logs|reflections|sources-history)(\/|$)/

/** Relative to the project's root, with forward slashes, and never above it. */
export const normalizeRepoPath = (path: string): string =>
  posix.resolve('/', path.replaceAll('\\', '/')).slice(1)

/** A path as git has it, seen from a project that lies deeper in its repository. One outside of it stays as it is. */
export const withoutPrefix = (path: string, prefix: string): string =>
  path.startsWith(prefix) ? path.slice(prefix.length) : path

export function isMemberReceiptPath(path: string, slug: string): boolean {
  const file = normalizeRepoPath(path)
  return (
    ['latest', 'learning'].some(kind => file === `.nuvro/state/member-loops/${slug}.${kind}.json`) ||
    ['operate', 'wake'].some(
      kind => file.startsWith(`nuvro/runs/member-${kind}-${slug}-`) && file.endsWith('.json'),
    )
  )
}

export const isMemberTeamPath = (path: string, slug: string): boolean =>
  `${normalizeRepoPath(path)}/`.startsWith(`nuvro/team/${slug}/`)

export const isInMemberDirtyScope = (path: string, slug: string): boolean =>
  isMemberTeamPath(path, slug) || isMemberReceiptPath(path, slug)

export function isRoutineStatePath(path: string, slug: string): boolean {
  const own = inMemberFolder(path, slug)
  if (own === null) return isMemberReceiptPath(path, slug)
  return STATE_FILES.includes(own) || STATE_FOLDER.test(own) || own.endsWith('.tmp')
}

/** Routine state, and the journals and handoff notes beside it. */
export const isMemberNotePath = (path: string, slug: string): boolean =>
  normalizeRepoPath(path).startsWith('nuvro/logs/') ||
  /^(handoff|journal)/i.test(inMemberFolder(path, slug) ?? '') ||
  isRoutineStatePath(path, slug)

/** The rest of a path in the member's folder; null for any other. */
function inMemberFolder(path: string, slug: string): string | null {
  const [file, folder] = [normalizeRepoPath(path), `nuvro/team/${slug}/`]
  return file.startsWith(folder) ? file.slice(folder.length) : null
}
