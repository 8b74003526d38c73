/** Finds the application's own source checkout with its team, as pains are handed over only there. */
import { join } from 'node:path'
import { isDirectoryAsync, pathExistsAsync, readJsonFields } from '../../base/files/fileProbes'
import { recordOf, textOf } from '../../base/json/fields'
import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { memberProfilePath, teamFolder } from '../../members/memberFiles'
import { readJsonFileAsync } from '../../projects/ownFiles'

export const REVIEWER = 'validator'
/** The source may use its code name or the product's. */
const APP_PACKAGE_NAMES = ['project-tarquen', 'nuvro-desktop']

export interface TeamRootSearch {
  /** Asked first, as any folder can look like ours, and its tests would run. */
  isTrusted: (root: string) => Promise<boolean>
  env: NodeJS.ProcessEnv
  listProjectRoots: () => Promise<(string | null)[]>
}

export async function findTeamRoot(search: TeamRootSearch): Promise<string | null> {
  const { env, listProjectRoots, isTrusted } = search
  const named = env.TARQUEN_PAIN_TEAM_ROOT
  if (named && (await isTeamRoot(named))) return named
  for (const path of await listProjectRoots().catch(() => []))
    if (path && (await isTeamRoot(path)) && (await isTrusted(path))) return path
  return null
}

/** Null if the member can work; else the reason, to be put behind its slug. */
export async function whyNotRunnable(root: string, slug: string): Promise<string | null> {
  if (!slug || !(await pathExistsAsync(memberProfilePath(root, slug)))) return 'has no member folder'
  const { active } = recordOf(await readJsonFileAsync(join(teamFolder(root), 'ROSTER.json')))
  if (Array.isArray(active) && !active.includes(slug)) return 'is not on the active roster'
  const stop = await readJsonFileAsync(memberLoopFilePath(root, slug, 'stop'))
  if (!stop) return null
  const day = textOf(recordOf(stop).requested_at).slice(0, 10)
  return `was stopped by the operator${day && ` on ${day}`}`
}

/** Only a person can switch this on. */
export const autolandOn = async (root: string): Promise<boolean> =>
  recordOf(await readJsonFileAsync(join(root, '.nuvro/policy/autoland.json'))).enabled === true

/** False for a linked worktree, whose `.git` is a file: that is a member's copy. */
const isTeamRoot = async (path: string) =>
  (await isDirectoryAsync(join(path, '.git'))) &&
  APP_PACKAGE_NAMES.includes(textOf((await readJsonFields(join(path, 'package.json'))).name)) &&
  pathExistsAsync(memberProfilePath(path, REVIEWER))
