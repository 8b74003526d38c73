import { textOf, trimmedTextOf } from '../../../base/json/fields'
import { capitalizeLabel } from '../../../base/text/capitalizeLabel'
import { compactInlineText } from '../../../base/text/plainText'
import { oncePerWord } from './oncePerWord'

export const clipPacketLine = (text: unknown, max = 160): string => compactInlineText(text, max)

/** Statuses, tags and event types are compared in this form. */
export const normalizeTaskStatus = oncePerWord(word => word.trim().toLowerCase().replace(/\s+/g, '-'))

export const normalizeGoalKey = (text: unknown): string =>
  trimmedTextOf(text).toLowerCase().replace(/\s+/g, ' ')

export const humanizeSlug = oncePerWord(slug =>
  slug.split(/[-_]/).filter(Boolean).map(capitalizeLabel).join(' '),
)

/** Drops a lead-in such as "Next:", in any case, with the white space after it. */
export const withoutLeadIn = (line: string, leadIn: string): string =>
  line.slice(0, leadIn.length).toLowerCase() === leadIn.toLowerCase()
    ? line.slice(leadIn.length).trimStart()
    : line

export const goalCopyForCommand = (goalLine: string): string =>
  clipPacketLine(withoutLeadIn(goalLine, 'Working toward:'), 120)

export const cleanMissionLine = (line: unknown): string =>
  goalCopyForCommand(withoutLeadIn(textOf(line), 'Mission:'))

/** "agent:ava", "member:ava" and "user:ava" all name ava. */
export const cleanMemberOwner = oncePerWord(owner => owner.trim().replace(/^(?:agent|member|user):/i, ''))

/** Leaves out the parts that are empty or don't apply. */
export const joinParts = (parts: readonly (string | false | null | undefined)[], separator = ' · '): string =>
  parts.filter(Boolean).join(separator)

/** Such as "Ava, Ben, Cy + 2 more". */
export const namesPreview = (names: readonly string[], shown: number): string =>
  names.slice(0, shown).join(', ') + (names.length > shown ? ` + ${names.length - shown} more` : '')

/** A short key that stays the same for the same text. */
export function hashKey(text: string): string {
  let hash = 0
  for (let index = 0; index < text.length; index++) hash = (hash * 31 + text.charCodeAt(index)) | 0
  return Math.abs(hash).toString(36)
}
