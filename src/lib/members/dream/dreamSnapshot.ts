/** The part of a member's memory that a dream may send. Links are refused: one could have any file of this computer sent. */
import { access, realpath } from 'node:fs/promises'
import { join } from 'node:path'
import type { MemberDreamSource } from '../../../types'
import { ifMissing } from '../../base/errors'
import { readdir, readFilePrefix } from '../../projects/ownFiles'
import { isLifecycleSlug } from '../identity'
import { unlessLink } from '../lifecycle/safeFolders'
import { memberFolder } from '../memberFiles'

const MAX_BYTES = 20_000
const MAIN_FILES = ['MEMBER.md', 'lessons.md', 'MISSION.md', 'goals.json']
const DAILY_LOG = /^\d{4}-\d\d-\d\d\.md$/
const BYTES_OF = { mainFile: 3000, dailyLog: 2000, chat: 4000 }

export async function dreamSnapshot(root: string, slug: string, recentChat: string) {
  const folder = await dreamFolder(root, slug)
  const sources: MemberDreamSource[] = []
  const roomFor = (bytes: number) =>
    Math.min(bytes, MAX_BYTES - sources.reduce((sum, { text }) => sum + Buffer.byteLength(text), 0))

  async function take(file: string, bytes: number) {
    const path = await unlessLink(join(folder, file), 'Memory sources must not be links')
    if (roomFor(bytes) <= 0) return
    const text = await readFilePrefix(path, roomFor(bytes)).catch(ifMissing)
    if (text?.trim()) sources.push({ id: file, file, text })
  }

  for (const file of MAIN_FILES) await take(file, BYTES_OF.mainFile)
  const logs = await unlessLink(join(folder, 'logs'), 'Memory logs must not be links')
  const days = ((await readdir(logs).catch(ifMissing)) ?? []).filter(name => DAILY_LOG.test(name))
  for (const name of days.sort().slice(-2).reverse()) await take(`logs/${name}`, BYTES_OF.dailyLog)

  const room = roomFor(BYTES_OF.chat)
  const text = room > 0 ? String(Buffer.from(recentChat).subarray(-room)) : ''
  if (text.trim()) sources.push({ id: 'recent-chat', file: 'Recent saved chat', text })
  return sources
}

/** The member's folder, when it is one and no link leads to it. */
export async function dreamFolder(root: string, slug: string): Promise<string> {
  if (!isLifecycleSlug(slug)) throw new Error('Invalid teammate identity')
  const folder = memberFolder(await realpath(root), slug)
  if ((await realpath(folder)) !== folder)
    throw new Error('Teammate folder must stay inside the workspace without links')
  await access(join(folder, 'MEMBER.md'))
  return folder
}
