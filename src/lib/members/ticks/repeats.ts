/** A member says a thing once. What it has said counts back to the person's latest message. */
import type { Message } from '../../../types'
import { listOf, textOf } from '../../base/json/fields'
import { TICK_ROW } from '../../threads/memberRooms'

const MAX_RECENT_TICKS = 40

export interface RecentTick {
  statusLabel: string
  text: string
  /** Empty for a run that worked. */
  blockedReason: string
}

/** Newest first. */
export function memberTickRecentSincePerson(stored: readonly Message[]): RecentTick[] {
  const messages = listOf(stored)
  return messages
    .slice(messages.findLastIndex(message => message?.role === 'user') + 1)
    .filter(message => textOf(message?.id).startsWith(TICK_ROW))
    .slice(-MAX_RECENT_TICKS)
    .reverse()
    .map(({ statusLabel, text, memberTickBlockedReason }) => ({
      statusLabel: textOf(statusLabel),
      text: textOf(text),
      blockedReason: textOf(memberTickBlockedReason),
    }))
}

export const isSameText = (one: string, other: string): boolean => normalized(one) === normalized(other)

/** The same for texts that differ only in a number or a trace id. */
export const repeatKey = (text: string): string =>
  normalized(text.replace(/\(?trace ?id:?\s*[a-z\d-]+\)?/gi, ' ').replace(/\d+/g, ' '))

/** Letters of every script count: else all texts in one that isn't Latin would be the same, empty one. */
const normalized = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\d]+/gu, ' ')
    .trim()
