/** One line of the person's daily journal is ours. Every other byte of it stays as they wrote it. */
import { isUtf8 } from 'node:buffer'
import { dirname, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { ifMissing, messageOf } from '../../base/errors'
import { localDayKey } from '../../base/text/localDay'
import { mkdir, readFile, writeFileAtomic } from '../../projects/ownFiles'
import { readConfig } from './config'
import type { ChangedEnd } from './endWatch'
import { dayTotals, type ReplayState } from './replay'
import { formatHealth, formatTotals } from './wording'

const MARK = '- 99 today:'

export interface JournalNeeds {
  configPath: string
  warn(...words: string[]): void
}

export function createJournal(needs: JournalNeeds) {
  const inTurn = createKeyedQueue()
  let seenHealth: ReplayState['healthDays'] = new Map()

  return {
    /** Writes the days whose sessions or health numbers have changed. Never rejects. */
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
  { configPath, warn }: JournalNeeds,
): Promise<void> {
  try {
    const { journalRoot } = await readConfig(configPath)
    if (!journalRoot) return
    const file = join(journalRoot, 'nuvro/logs', date.slice(0, 4), `${date}.md`)
    const bytes = await readFile(file).catch(ifMissing)
    if (bytes && !isUtf8(bytes)) throw new Error(`${file} is not UTF-8 text.`)

    const totals = dayTotals(sessions, Date.parse(`${date}T12:00`))
    const facts = [formatTotals(totals), formatHealth(healthDays.get(date))]
    const before = bytes?.toString() ?? `# ${date}\n\n## Notes\n`
    const after = withLine(before, `${MARK} ${facts.filter(Boolean).join(' · ')}`)
    if (after === before) return
    await mkdir(dirname(file), { recursive: true })
    await writeFileAtomic(file, after)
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
