/** The line about learning appears on one card a day: that of the first session to ask. */
import { join } from 'node:path'
import { readJsonStrict, writeJsonAtomic } from '../../base/files/strictJson'
import { type Fields, recordOf } from '../../base/json/fields'
import { readJsonl } from '../learning/dayFiles'
import { formatProgressLine, progressPath } from './progress'

export function createProgressCard(root: string) {
  const file = join(root, 'progress-card.json')
  let mark: Fields | undefined
  let line = ''

  return {
    /** Reads ahead, as every pushed status asks for the line. */
    async load(): Promise<void> {
      line = formatProgressLine(await readJsonl(progressPath(root)))
      const saved = await readJsonStrict(file)
      mark ??= recordOf(saved.ok && saved.json)
    },

    cardLine(date?: string | null, sessionAt?: string | null): string {
      if (!date || !sessionAt || !mark) return ''
      if (mark.date !== date) {
        mark = { date, sessionAt }
        // If this fails, a second card may show the line after a restart.
        writeJsonAtomic(file, mark).catch(() => {})
      }
      return mark.sessionAt === sessionAt ? line : ''
    },
  }
}
