/** What the product's command-line tool prints for people, read for facts. */
import { stripVTControlCharacters } from 'node:util'
import { allOf, holds, not } from '../intent/patterns'

const CHECK_MARK = '\u2705'
const TABLE_HEAD = /^skill\s+version\s+checks\s+status$|^update available:/i
const ADVICE = ['Run', 'Update']

/** The first column of the table of `nuvro skill list`. */
export function extractNuvroSkillNames(output: string): string[] {
  const rows = linesOf(output).filter(line => !TABLE_HEAD.test(line))
  const names = rows.flatMap(row => /^([a-z][\w/-]*)\s/i.exec(row)?.[1] ?? [])
  return [...new Set(names)].filter(name => !ADVICE.includes(name)).sort()
}

export function extractConnectedNuvroIntegrations(output: string): string[] {
  const rows = linesOf(output).filter(line => line.includes(CHECK_MARK))
  return [...new Set(rows.flatMap(row => row.slice(row.lastIndexOf(CHECK_MARK) + 1).trim() || []))]
}

/** Reads what `nuvro calendar today` prints. */
export const showsConnectedCalendar = allOf(
  holds('today|events?|am|pm'),
  not(holds('error|not connected|sign in|unauthorized|forbidden|failed')),
)

const linesOf = (output: string) =>
  stripVTControlCharacters(output)
    .split('\n')
    .map(line => line.trim())
