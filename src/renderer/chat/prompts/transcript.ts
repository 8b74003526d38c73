/**
 * What was said before, for an engine that hasn't heard it. The message being sent is never part of it. What was talked
 * about last stands in it whole; all else is cut.
 */
import { markedData } from '../../../lib/base/text/markedData'
import type { Message } from '../../../types'
import { buildNuvro2ContinuationMessages, inFull, talkedAbout, wordsOf } from '../../cloudEngine/cloudLanes'
import { paragraphs } from './promptText'

const SWITCHED = 'Earlier in this chat, before the user switched to you:'
export const EARLIER = 'Earlier in this chat:'
const MISSED = 'Said in this chat since your last answer:'

/** A long message counts as no more, so that it doesn't displace the others. */
const LARGEST_SHARE = 1200

/** The newest messages that fit the budget. */
export function buildEngineSwitchRecap(history: readonly Message[], budget = 6000, lead = SWITCHED): string {
  const entries: string[] = []
  let left = budget
  for (const { role, content } of buildNuvro2ContinuationMessages(history).reverse()) {
    const entry = said(role, content)
    left -= Math.min(entry.length, LARGEST_SHARE)
    if (left < 0) break
    entries.unshift(entry)
  }
  return entries.length > 0 ? paragraphs(lead, markedData('chat_so_far', entries.join('\n\n'))) : ''
}

/** For a session that has heard the rest of the chat. */
export const missedMessages = (missed: readonly Message[]): string =>
  buildEngineSwitchRecap(missed, undefined, MISSED)

export function recentTranscript(history: readonly Message[]): string {
  const isWhole = talkedAbout(history)
  return history
    .filter(wordsOf)
    .slice(-10)
    .map(message => said(message.role, isWhole(message) ? inFull(message) : wordsOf(message).slice(0, 1600)))
    .join('\n\n')
}

const said = (role: string, text: string) => `${role === 'user' ? 'User' : 'Assistant'}: ${text}`
