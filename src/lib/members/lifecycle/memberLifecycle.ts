/**
 * A member's folder through its life: renamed, archived, restored, deleted. Refusals are thrown. Its chats are the
 * business of `memberChats.ts`, its tasks and runs that of `memberWork.ts`.
 */
import { randomInt } from 'node:crypto'
import { access, lstat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { ArchivedTeamMember } from '../../../types'
import { ifMissing } from '../../base/errors'
import { trimmedTextOf } from '../../base/json/fields'
import { readFrontMatter } from '../../base/text/frontMatter'
import type { MarkdownStore } from '../../docs/versions/markdownStore'
import { mkdir, readText, rename, rm } from '../../projects/ownFiles'
import { FRONT_DOOR_SLUG, HOME_PLAYER_SLUG, isLifecycleSlug, memberTickWatchKey } from '../identity'
import { titleOf } from '../memberFiles'
import {
  isArchived,
  isHomeHidden,
  listArchivedMembers,
  readArchiveEntry,
  removeArchiveMarker,
  setHomeHidden,
  writeArchiveMarker,
} from './archiveEntries'
import { isNameTaken } from './isNameTaken'
import { isPossibleName, MAX_NAME_LENGTH, teammateNameMatches, withName } from './memberName'
import type { MemberWork, OwnedTask, TaskChoice } from './memberWork'
import { safeArchivedFolder, safeMemberFolder } from './safeFolders'

export interface MemberLifecycleParts extends Pick<MemberWork, 'ownedTasks' | 'stopWork' | 'settleTasks'> {
  changeMarkdown: MarkdownStore['changeMarkdown']
  now?: () => number
}

export interface ArchiveOptions extends TaskChoice {
  /** As the window shows the member. */
  name?: string
}

export type ArchiveOutcome =
  | { ok: true; slug: string; archiveId: string; archivedPath: string }
  | { ok: false; error: string; tasks: OwnedTask[] }

export type MemberLifecycle = ReturnType<typeof createMemberLifecycle>

export function createMemberLifecycle({
  ownedTasks,
  stopWork,
  settleTasks,
  changeMarkdown,
  now = Date.now,
}: MemberLifecycleParts) {
  const locks = new Set<string>()

  async function whileLocked<Outcome>(
    root: string,
    slug: string,
    change: () => Promise<Outcome>,
    refusal = 'This teammate is already being changed',
  ): Promise<Outcome> {
    const key = memberTickWatchKey(root, slug)
    if (locks.has(key)) throw new Error(refusal)
    locks.add(key)
    return change().finally(() => locks.delete(key))
  }

  async function archive(root: string, slug: string, options: ArchiveOptions): Promise<ArchiveOutcome> {
    const folder = await safeMemberFolder(root, slug)
    if (await isArchived(root, slug)) throw new Error('This teammate is already archived')
    const profile = slug === HOME_PLAYER_SLUG ? '' : await readText(join(folder, 'MEMBER.md'))

    const tasks = await ownedTasks(root, slug)
    const { taskAction, target } = options
    if (tasks.length > 0 && taskAction !== 'stop' && taskAction !== 'reassign')
      return { ok: false, error: 'Choose what happens to their active work', tasks }
    if (taskAction === 'reassign') await checkSuccessor(root, slug, target)
    await stopWork(root, slug)
    await settleTasks(root, slug, tasks, options)
    if ((await ownedTasks(root, slug)).length > 0)
      throw new Error('Active work changed. Review it before archiving this teammate')

    const { fields, body } = readFrontMatter(profile)
    const name = trimmedTextOf(options.name).slice(0, MAX_NAME_LENGTH) || fields.name || titleOf(body) || slug
    return { ok: true, slug, ...(await moveToArchive(root, slug, name)) }
  }

  /** Whole or not at all: a folder in the archive without its marker is one that nobody finds again. */
  async function moveToArchive(root: string, slug: string, name: string) {
    const home = slug === HOME_PLAYER_SLUG
    const archivedAt = now()
    const archiveId = `${slug}-${archivedAt}-${randomInt(36 ** 5, 36 ** 6).toString(36)}`
    const folder = await safeMemberFolder(root, slug)
    const archivedPath = await safeArchivedFolder(root, archiveId)
    const marker = { slug, name, archivedAt, home }
    await mkdir(dirname(archivedPath), { recursive: true })
    try {
      if (home) {
        await mkdir(archivedPath)
        await writeArchiveMarker(archivedPath, marker)
        await setHomeHidden(root, true)
      } else {
        // The marker travels with the folder, so that not even a crash comes between the two.
        await writeArchiveMarker(folder, marker)
        await rename(folder, archivedPath)
      }
    } catch (error) {
      // The first failure is the one to tell.
      await (home ? rm(archivedPath, { recursive: true }) : removeArchiveMarker(folder)).catch(() => {})
      throw error
    }
    return { archiveId, archivedPath }
  }

  async function writeName(root: string, slug: string, name: string): Promise<void> {
    const profile = join(await safeMemberFolder(root, slug), 'MEMBER.md')
    if (!(await lstat(profile)).isFile()) throw new Error('Member profile must be a regular file')
    await changeMarkdown(profile, text => text && withName(text, name))
  }

  return {
    list: listArchivedMembers,
    homeHidden: isHomeHidden,

    /** While this holds, no work of the member may start. */
    isLocked: (root: string, slug: string): boolean => locks.has(memberTickWatchKey(root, slug)),

    async archive(root: string, slug: unknown, options: ArchiveOptions = {}): Promise<ArchiveOutcome> {
      if (!isLifecycleSlug(slug) || slug === FRONT_DOOR_SLUG)
        throw new Error('Nuvro stays as the workspace front door')
      return whileLocked(root, slug, () => archive(root, slug, options))
    },

    /** Starts nothing that was stopped. `first` runs once the member can come back; when it fails, the entry stays. */
    async restore(root: string, archiveId: string, first?: () => Promise<unknown>) {
      const entry = await readArchiveEntry(root, archiveId)
      await whileLocked(root, entry.slug, () => moveBack(root, entry, first))
      return { ok: true, slug: entry.slug }
    },

    /** For a home teammate whose entry in the archive was deleted. */
    async restoreHome(root: string) {
      if (await isArchived(root, HOME_PLAYER_SLUG)) throw new Error('Restore Olni from his archive first')
      await setHomeHidden(root, false)
      return { ok: true, slug: HOME_PLAYER_SLUG }
    },

    /** For good. `first` runs once the name is confirmed; when it fails, the entry stays. */
    async remove(root: string, archiveId: string, confirmation: unknown, first?: () => Promise<unknown>) {
      const entry = (await listArchivedMembers(root)).find(entry => entry.archiveId === archiveId)
      if (!entry || !teammateNameMatches(confirmation, entry.name))
        throw new Error('Type the teammate name to confirm deletion')
      await whileLocked(root, entry.slug, async () => {
        await first?.()
        await rm(await safeArchivedFolder(root, archiveId), { recursive: true })
      })
      return { ok: true, slug: entry.slug }
    },

    /** The slug, and with it the folder and the chats, stay. */
    async rename(root: string, slug: string, wanted: unknown) {
      const name = trimmedTextOf(wanted)
      if (!isPossibleName(name)) throw new Error('Choose a name between 1 and 80 characters')
      if (slug === HOME_PLAYER_SLUG || slug === FRONT_DOOR_SLUG)
        throw new Error('This teammate has a fixed name')
      if (await isNameTaken(root, [name], slug)) throw new Error('A teammate with this name exists already')
      await whileLocked(root, slug, () => writeName(root, slug, name), 'Teammate is being updated')
      return { ok: true, slug, name }
    },
  }
}

async function checkSuccessor(root: string, slug: string, target: unknown) {
  if (!isLifecycleSlug(target) || target === slug || target === HOME_PLAYER_SLUG)
    throw new Error('Choose another teammate')
  await access(join(await safeMemberFolder(root, target), 'MEMBER.md'))
}

async function moveBack(
  root: string,
  { archiveId, slug, home }: ArchivedTeamMember,
  first?: () => Promise<unknown>,
) {
  const archived = await safeArchivedFolder(root, archiveId)
  if (home) {
    await first?.()
    await setHomeHidden(root, false)
    return rm(archived, { recursive: true })
  }
  const folder = await safeMemberFolder(root, slug)
  if (await lstat(folder).catch(ifMissing)) throw new Error('A teammate with this identity already exists')
  await first?.()
  await rename(archived, folder)
  // The member is back; a marker that stays in its folder means nothing there.
  await removeArchiveMarker(folder).catch(() => {})
}
