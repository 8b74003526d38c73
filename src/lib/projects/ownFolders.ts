/**
 * A project's folders `nuvro` and `.nuvro` are the application's own, but anybody may have filled them. A link in them
 * that leads out of the project could bring a private file before an engine, or an engine's words into a private file, so
 * it is never followed. Links within the project are, unless they lead to the keys that a person keeps there, and so is
 * one on the way to the project. Where the person trusts the project, the whole folder may lie elsewhere, too.
 */
import { existsSync, type Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join, relative, resolve, sep } from 'node:path'
import { pathExistsAsync } from '../base/files/fileProbes'
import { placeToRead, placeToWrite, placeToWriteSync } from '../base/files/outside'
import { isSecretPath } from '../security/fileAccess/sensitivePaths'
import { isTrustedSync } from '../security/folderTrust/trustedFolders'

export const OWN_FOLDERS = ['nuvro', '.nuvro']
/** In these, a folder is called what a person has called it: perhaps "nuvro", as the first teammate is. */
const NAMED_BY_PEOPLE = ['team', 'features', 'skills']

/** Whether a reader has to take the file for missing. */
export const isForeign = (path: string): Promise<boolean> => isOffLimits(path, placeToRead)

/** Whether a writer must leave the path alone. */
export const leadsOutside = (path: string): Promise<boolean> => isOffLimits(path, placeToWrite)

/** Whether the file is in one of the project's own folders, also where the person keeps that elsewhere. */
export const isOwnFileOf = async (project: string, path: string): Promise<boolean> =>
  projectsHolding(path).includes(resolve(project)) && !(await leadsOutside(path))

async function isOffLimits(path: string, placeIn: typeof placeToRead): Promise<boolean> {
  const projects = projectsHolding(path)
  for (const project of projects) {
    const straysFrom = async (folder: string) => isStray(path, folder, await placeIn(path, folder))
    if ((await straysFrom(project)) && (await straysFrom(movedFolder(path, project)))) return true
  }
  return isPipe(await stat(path).catch(() => undefined))
}

/**
 * To be asked before anything is written, also by another program. Work may outlive its project's folder: what it still
 * writes would make a new one at the old place, which then passes for the project.
 */
export async function refuseOutside(path: string): Promise<void> {
  const project = outermostHolding(path)
  if (project && !(await pathExistsAsync(project))) throw noProject(project)
  await refuseStray(path)
}

/** For a removal, which makes nothing, and a document, whose new folder may be called "nuvro" as well. */
export async function refuseStray(path: string): Promise<void> {
  if (await leadsOutside(path)) throw refusal(path)
}

/** To be asked before the command-line tool works in a project: it follows any link. */
export async function refuseForeignFolders(project: string): Promise<void> {
  for (const folder of ['nuvro', '.nuvro/state']) await refuseOutside(join(project, folder))
}

export function refuseOutsideSync(path: string): void {
  const project = outermostHolding(path)
  if (project && !existsSync(project)) throw noProject(project)
  refuseStraySync(path)
}

export function refuseStraySync(path: string): void {
  for (const project of projectsHolding(path)) {
    const straysFrom = (folder: string) => isStray(path, folder, placeToWriteSync(path, folder))
    if (straysFrom(project) && straysFrom(movedFolder(path, project))) throw refusal(path)
  }
}

/**
 * The project whose own folder a path goes through: the innermost, since projects may lie in a folder called "nuvro". Two
 * where the names leave it open; then both must hold the file. None for any other path.
 */
export function projectsHolding(path: string): string[] {
  const parts = resolve(path).split(sep)
  const isOwn = (at: number) => OWN_FOLDERS.includes(parts[at] ?? '')
  const last = parts.findLastIndex((_, at) => isOwn(at))
  const isUnclear = isOwn(last - 2) && NAMED_BY_PEOPLE.includes(parts[last - 1]!)
  return (
    (isUnclear ? [last, last - 2] : [last])
      .filter(at => at > 0)
      .map(at => parts.slice(0, at).join(sep) || sep)
      // There the folder is the command-line tool's, and the person may have moved it to another disk.
      .filter(project => project !== homedir())
  )
}

/** What must hold the file instead where the person trusts the project: they may keep its whole folder on another disk. */
const movedFolder = (path: string, project: string): string =>
  isTrustedSync(homedir(), project) ? join(project, relative(project, resolve(path)).split(sep)[0]!) : project

/** `place` is where in the project the path really leads; null for outside. */
const isStray = (path: string, project: string, place: string | null): boolean =>
  place === null || (place !== relative(project, resolve(path)) && isSecretPath(place))

/** The innermost of two may be a member's folder that is still to be made. */
const outermostHolding = (path: string) => projectsHolding(path).at(-1)

/** An archive can hold a pipe, and a read or a write would wait in it for ever. */
const isPipe = (found: Stats | undefined): boolean =>
  found !== undefined && !found.isFile() && !found.isDirectory()

const noProject = (project: string) =>
  new Error(`The project's folder ${project} is no longer there, so nothing was written.`)

const refusal = (path: string) =>
  new Error(
    `${path} is a pipe, or a link that leads out of the project or to its keys, so nothing was written there.`,
  )
