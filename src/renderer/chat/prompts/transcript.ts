/** What was said before, for an engine that has no session of the chat. The message being sent is never part of it. */
import type { Message } from '../../../types'
import { buildNuvro2ContinuationMessages } from '../../cloudEngine/cloudLanes'
import { paragraphs, SEPARATOR } from './promptText'

/** The newest messages that fit the budget, ready to stand before the person's words. */
export function buildEngineSwitchRecap(history: readonly Message[], budget = 6000): string {
  const entries: string[] = []
  let left = budget
  for (const { role, content } of buildNuvro2ContinuationMessages(history).reverse()) {
    const entry = said(role, content)
    left -= entry.length
    if (left < 0) break
    entries.unshift(entry)
  }
  if (entries.length === 0) return ''
  return paragraphs('Earlier in this chat, before the user switched to you:', ...entries) + SEPARATOR
}

export const recentTranscript = (history: readonly Message[]): string =>
  history
    .filter(({ text }) => text?.trim())
    .slice(-10)
    .map(({ role, text = '' }) => said(role, text.trim().slice(0, 1600)))
    .join('\n\n')

const said = (role: string, text: string) => `${role === 'user' ? 'User' : 'Assistant'}: ${text}`
