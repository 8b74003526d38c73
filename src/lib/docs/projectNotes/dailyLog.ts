/** The log of a member or a feature: one markdown file a day, with one entry for each chat turn about it. */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { NuvroLogEntry } from '../../../types'
import { textOf } from '../../base/json/fields'
import { localDayKey } from '../../base/text/localDay'
import { lineStart } from '../../base/text/plainText'
import { readdir, readText } from '../../projects/ownFiles'

const NEEDS_FOLLOW_UP = 'Needs follow-up.'
const DAYS_LISTED = 8

export interface LoggedTurn {
  threadId?: string
  threadTitle?: string
  userText?: string
  assistantText?: string
  teamMember?: string
  feature?: string
}

export const dailyLogFile = (subjectFolder: string, time: Date): string =>
  join(subjectFolder, 'logs', `${localDayKey(time)}.md`)

export function logEntryOf(turn: LoggedTurn, time: Date): string {
  const [thread, member, feature, ask] = [turn.threadId, turn.teamMember, turn.feature, turn.userText].map(
    compactLogLine,
  )
  const title = compactLogLine(turn.threadTitle) || thread || 'Untitled thread'
  const links = [member && `team: ${member}`, feature && `feature: ${feature}`].filter(Boolean).join(' · ')
  // From the whole reply: the mark of a stop is at its end, which the log cuts off.
  const isOpen = logNeedsFollowup(textOf(turn.assistantText))
  const result = usefulResultLine(turn.assistantText) || (isOpen ? NEEDS_FOLLOW_UP : '')
  const lines = [
    `## ${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())} · ${title}`,
    links && `- ${links}`,
    ask && `- ask: ${ask}`,
    result && `- result: ${result}`,
    `- status: ${isOpen ? 'needs_followup' : 'done'}`,
    thread && `- thread: ${thread}`,
  ]
  return `${lines.filter(Boolean).join('\n')}\n`
}

/** The latest days, newest first, each by its last entry. */
export async function listProjectNuvroLogSummaries(subjectFolder: string): Promise<NuvroLogEntry[]> {
  const folder = join(subjectFolder, 'logs')
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const names = entries
    .filter(entry => entry.isFile() && /^[^.].*\.md$/.test(entry.name))
    .map(({ name }) => name)
  const days = await Promise.all(names.map(name => summaryOf(folder, name)))
  return days.sort((a, b) => b.updatedAt - a.updatedAt).slice(0, DAYS_LISTED)
}

export const compactLogLine = (text: unknown): string => lineStart(text, 240)

export const usefulResultLine = (text: unknown): string =>
  compactLogLine(text)
    .replace(/\[(?:tool budget reached|stopped:[^\]]*|stopped by user)\]/gi, '')
    .trim()

export const logNeedsFollowup = (text: string): boolean => /\[(?:tool budget reached|stopped)/i.test(text)

export const parseLogField = (section: string, field: string): string =>
  compactLogLine(new RegExp(`^- ${field}:[ \\t]*(.+)`, 'im').exec(section)?.[1])

async function summaryOf(folder: string, name: string): Promise<NuvroLogEntry> {
  const path = join(folder, name)
  // A day that can't be read is listed all the same.
  const [text = '', facts] = await Promise.all([readText(path), stat(path)]).catch(() => [])
  const section = text.split(/^(?=##\s)/m).findLast(piece => piece.trim()) ?? ''
  const ask = parseLogField(section, 'ask')
  const resultField = parseLogField(section, 'result')
  const result = usefulResultLine(resultField)
  const isOpen = logNeedsFollowup(resultField) || parseLogField(section, 'status') === 'needs_followup'
  const preview = isOpen
    ? `${ask && `Asked: ${ask}. `}${NEEDS_FOLLOW_UP}`
    : result || (ask && `Asked: ${ask}`) || compactLogLine(section).replace(/^##\s*/, '')
  const status = isOpen ? 'needs_followup' : 'done'
  return { date: name.slice(0, -3), path, preview, ask, result, status, updatedAt: facts?.mtimeMs ?? 0 }
}

const twoDigits = (number: number) => String(number).padStart(2, '0')
