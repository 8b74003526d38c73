/** Only one line of the person's daily journal is ours. Everything else in it stays unchanged. */
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { messageOf } from '../../base/errors'
import { localDayKey } from '../../base/text/localDay'
import type { MarkdownStore } from '../../docs/versions/markdownStore'
import { readConfig } from './config'
import type { ChangedEnd } from './endWatch'
import { dayTotals, type ReplayState } from './replay'
import { formatHealth, formatTotals } from './wording'

const MARK = '- 99 today:'

export interface JournalNeeds {
  changeMarkdown: MarkdownStore['changeMarkdown']
  configPath: string
  warn(...words: string[]): void
}

export function createJournal(needs: JournalNeeds) {
  const inTurn = createKeyedQueue()
  let seenHealth: ReplayState['healthDays'] = new Map()

  return {
    /** Updates the days whose sessions or health numbers have changed. Never rejects. */
    async update(state: ReplayState, ends: ChangedEnd[]): Promise<void> {
      const times = ends.flatMap(({ session, earlier }) => [session.end.at, earlier?.at ?? session.end.at])
      const dates = new Set(times.map(time => localDayKey(time)))
      for (const [date, health] of state.healthDays)
        if (!isDeepStrictEqual(health, seenHealth.get(date))) dates.add(date)
      seenHealth = state.healthDays
      await inTurn(needs.configPath, async () => {
        for (const date of dates) await upsertJournalLine(state, date, needs)
      })
    },
  }
}

async function upsertJournalLine(
  { sessions, healthDays }: ReplayState,
  date: string,
  { changeMarkdown, configPath, warn }: JournalNeeds,
): Promise<void> {
  try {
    const { journalRoot } = await readConfig(configPath)
    if (!journalRoot) return
    const file = join(journalRoot, 'nuvro/logs', date.slice(0, 4), `${date}.md`)
    const totals = dayTotals(sessions, Date.parse(`${date}T12:00`))
    const facts = [formatTotals(totals), formatHealth(healthDays.get(date))]
    const line = `${MARK} ${facts.filter(Boolean).join(' · ')}`
    await changeMarkdown(file, (text = `# ${date}\n\n## Notes\n`) => withLine(text, line))
  } catch (error) {
    warn('[99] journal unavailable:', messageOf(error))
  }
}

function withLine(text: string, ours: string): string {
  const lines = text.split(/(?<=\n)/)
  const first = lines.findIndex(line => line.startsWith(MARK))
  if (first < 0) return `${text}${text === '' || text.endsWith('\n') ? '' : '\n'}${ours}\n`
  return lines
    .filter((line, index) => index === first || !line.startsWith(MARK))
    .map((line, index) => (index === first ? line.replace(/^[^\r\n]*/, ours) : line))
    .join('')
}
