import { join } from 'node:path'
import { localDayKey } from '../../../base/text/localDay'

export type DayFolder = ReturnType<typeof dayFolder>

export const nightDateKey = (time: Date | number = Date.now()): string => localDayKey(time)

/** The files that all sessions of a day share. Private ones lie a level deeper, where the learning never looks. */
export function dayFolder(nightRoot: string, date: string, { privateMode = false } = {}) {
  const dir = join(nightRoot, privateMode ? 'private' : '', date)
  return {
    date,
    dir,
    live: join(dir, 'live.md'),
    mic: join(dir, 'mic.json'),
    speechGate: join(dir, 'speech-gate.json'),
    answers: join(dir, 'answers.jsonl'),
    judgments: join(dir, 'judgments.jsonl'),
    jobs: join(dir, 'jobs.jsonl'),
    state: join(dir, 'state.json'),
    ideas: join(dir, 'ideas.md'),
  }
}
