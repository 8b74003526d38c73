/**
 * How a member is named. Its slug is the name of its folder and never changes. The rules differ because each guards
 * something else, and folders made by hand or by the command-line tool pass some of them and not others.
 */
import { resolve } from 'node:path'

/** The product's own assistant. It can't be archived or renamed. */
export const FRONT_DOOR_SLUG = 'nuvro'
/** The teammate that runs on this computer. It is hidden instead of moved. */
export { HOME_PLAYER_SLUG } from '../homePlayer/identity'

const MAX_SLUG_LENGTH = 80

/** For a new member: lower-case words joined by hyphens, short enough to pass every rule below. */
export const normalizeMemberSlug = (value: unknown): string | null =>
  slugPart(String(value ?? '').replace(/['"]/g, '')).replace(/-$/, '') || null

/** Any text as a slug; a hyphen at the cut stays. */
export const slugPart = (text: string, maxLength = MAX_SLUG_LENGTH): string =>
  text
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, maxLength)

/** For reading: any folder name that doesn't lead out of its parent. */
export const safeNuvroSlug = (slug: unknown): slug is string =>
  typeof slug === 'string' && slug !== '' && !/[/\\]|\.\./.test(slug)

/** For runs: a slug as it may stand in paths and command lines; empty for anything else. */
export function memberLoopSlug(value: unknown): string {
  const slug = String(value ?? '').trim()
  return /^[a-z\d][\w-]{0,100}$/i.test(slug) ? slug : ''
}

/** For chats: a slug as a turn or the id of a desk names it. */
export const isChatSlug = (slug: string): boolean => /^[\w-]{1,80}$/.test(slug)

/** For moving and deleting: lower case only, so that two slugs are never one folder. */
export const isLifecycleSlug = (slug: unknown): slug is string =>
  typeof slug === 'string' && /^[a-z\d][a-z\d-]{0,79}$/.test(slug)

/** The name of an archived member's folder. */
export const isArchiveId = (id: unknown): id is string =>
  typeof id === 'string' && /^[a-z\d][a-z\d-]{0,130}$/.test(id)

/** Names a member's keep-working timer, its start gate and the background runner's record of it. */
export const memberAlwaysOnKey = (root: string, slug: string): string => `${resolve(root)}::${slug}`

/** Names a member in memory: its tick watch and its lifecycle lock. No path holds this separator. */
export const memberTickWatchKey = (root: string, slug: string): string => `${resolve(root)}\0${slug}`

/** Names a member while one of its runs is in flight. */
export const memberOperateKey = (root: string, slug: string): string =>
  `${root.replace(/\/+$/, '')}::${slug.trim().toLowerCase()}`

/** Names a member's engine choice in the file of choices. */
export const memberBrainKey = (root: string, slug: string): string => `${root}::${slug}`
