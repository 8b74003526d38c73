import { localDayKey } from '../../../../src/lib/base/text/localDay'
import { healthLine, logText, sessionLines } from '../../nuvro/sessionLines'
import type { DemoArea } from '../area'

const HOUR_MS = 3_600_000
/** The minutes of each day's sessions, today first. */
const WEEK = [[25, 10, 50], [90, 20], [25, 25], [], [50, 50, 30], [10], [25, 50]]

export const demo: DemoArea = {
  lay({ now, write }) {
    const sessions = WEEK.flatMap((lengths, daysAgo) =>
      lengths.flatMap((minutes, index) => {
        const kind = minutes === 25 || minutes > 30 ? 'focus' : 'meditate'
        const { start, line } = sessionLines(now - (24 * daysAgo + 2 * (index + 1)) * HOUR_MS, kind, minutes)
        return [start, line('end', minutes, { status: 'done' })]
      }),
    )
    const health = healthLine(now, localDayKey(now), { sleep_min: 452, steps: 8214, workout_min: 35 })
    write('.nuvro/99/sessions.jsonl', logText([...sessions, health]))
    write('.nuvro/99/config.json', { sync: {} })
  },
}
