/** The archive: a folder for each member who was let go, with a marker that says who it was. */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { ArchivedTeamMember } from '../../../types'
import { ifMissing } from '../../base/errors'
import { type Fields, numberOf, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { mkdir, readdir, readText, rm, writeFileAtomic } from '../../projects/ownFiles'
import { FRONT_DOOR_SLUG, HOME_PLAYER_SLUG, isLifecycleSlug } from '../identity'
import { titleOf } from '../memberFiles'
import { safeArchive, safeArchivedFolder, safeTeamFolder, unlessLink } from './safeFolders'

const MARKER = '.member-archive.json'
const HOME_MARKER = '.home-member-hidden.json'
/** Earlier releases wrote no marker, and ended the folder's name with the day. */
const LEGACY_NAME = /^(.+?)-\d{4}-\d\d-\d\d(-\d+)?$/

/** The latest first. A stray or broken folder is left out, so that it is never offered for deletion. */
export async function listArchivedMembers(root: string): Promise<ArchivedTeamMember[]> {
  const names = (await readdir(await safeArchive(root)).catch(ifMissing)) ?? []
  const entries = await Promise.all(names.map(name => readArchiveEntry(root, name).catch(() => [])))
  return entries.flat().sort((one, other) => other.archivedAt - one.archivedAt)
}

export const isArchived = async (root: string, slug: string): Promise<boolean> =>
  (await listArchivedMembers(root)).some(entry => entry.slug === slug)

export async function readArchiveEntry(root: string, archiveId: string): Promise<ArchivedTeamMember> {
  const folder = await safeArchivedFolder(root, archiveId)
  const marker = await unlessLink(join(folder, MARKER), 'Archive metadata must not be a link')
  const text = await readText(marker).catch(ifMissing)
  const found = text === undefined ? await readLegacyEntry(folder, archiveId) : recordOf(jsonOf(text))
  const { slug, name, archivedAt } = found
  const home = found.home === true
  if (!isLifecycleSlug(slug) || slug === FRONT_DOOR_SLUG || home !== (slug === HOME_PLAYER_SLUG))
    throw new Error('Invalid archived member')
  return { archiveId, slug, name: textOf(name) || slug, archivedAt: numberOf(archivedAt) ?? 0, home }
}

export const writeArchiveMarker = (folder: string, marker: Omit<ArchivedTeamMember, 'archiveId'>) =>
  writeFileAtomic(join(folder, MARKER), JSON.stringify(marker), { replaceLink: true })

export const removeArchiveMarker = (folder: string) => rm(join(folder, MARKER), { force: true })

export async function isHomeHidden(root: string): Promise<boolean> {
  const text = await readText(join(await safeTeamFolder(root), HOME_MARKER)).catch(ifMissing)
  return recordOf(jsonOf(text ?? '')).hidden === true
}

export async function setHomeHidden(root: string, hidden: boolean): Promise<void> {
  const team = await safeTeamFolder(root)
  await mkdir(team, { recursive: true })
  await writeFileAtomic(join(team, HOME_MARKER), JSON.stringify({ hidden }), { replaceLink: true })
}

async function readLegacyEntry(folder: string, archiveId: string): Promise<Fields> {
  const slug = LEGACY_NAME.exec(archiveId)?.[1]
  if (!slug) throw new Error('Unknown archive folder')
  const profile = await unlessLink(join(folder, 'MEMBER.md'), 'Archived member must not be a link')
  return { slug, name: titleOf(await readText(profile)), archivedAt: (await stat(folder)).mtimeMs }
}
