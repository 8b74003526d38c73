/** Reads a campaign's log, written by its runs, as plain words. The agents' commands aren't shown. */
import { appendFile, mkdir, open } from 'node:fs/promises'
import { dirname, join, posix } from 'node:path'
import type { CampaignActivity } from '../../../types'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { plain, scoreOf } from './words'

const RUN_MARKER = 'run started'
const STOP_LINE = /^stopped after \d+ (?:step|round)s?:(.*)$/
const JUDGE_LINE = /^judge (passed|failed): pass \d+, *fail \d+$/
const STEP_LINE = /^([a-z0-9][a-z0-9-]{0,40})\s+((?:[01]\d|2[0-3]):[0-5]\d)\s+(.+)$/
const NOTES_FILE = /\.(?:md|markdown)$/i
const WRITES_NOTES = />\s*["']?([^\s"'|;&>]+\.(?:md|markdown))(?![^\s"'|;&])/i

/** The number of lines that tell what is happening now. */
export const RECENT_LINES = 80

export const logFileOf = (logDir: string, id: string) => join(logDir, `${id}.log`)

export async function markRunStart(logFile: string): Promise<void> {
  await mkdir(dirname(logFile), { recursive: true })
  // Starts a new line, in case a run died in the middle of one.
  await appendFile(logFile, `\n${RUN_MARKER}\n`)
}

/**
 * The log only grows, so only its end is read: the latest lines, and with `findsStop` back to the last start or stop.
 */
export async function readLogEnd(logFile: string, { findsStop }: { findsStop: boolean }): Promise<string[]> {
  const log = await open(logFile)
  try {
    const { size } = await log.stat()
    for (let bytes = 32 * 1024; ; bytes *= 4) {
      const start = Math.max(0, size - bytes)
      const { buffer, bytesRead } = await log.read(Buffer.alloc(size - start), 0, size - start, start)
      const lines = buffer
        .toString('utf8', 0, bytesRead)
        .split('\n')
        .slice(start > 0 ? 1 : 0)
        .map(line => line.trim())
        .filter(line => line && !line.startsWith('{'))
      if (start === 0 || (lines.length >= RECENT_LINES && (!findsStop || lines.some(isBoundary))))
        return lines
    }
  } finally {
    await log.close()
  }
}

export const activityOf = (lines: string[]): CampaignActivity[] =>
  lines.flatMap((line): CampaignActivity[] => {
    const [, verdict] = JUDGE_LINE.exec(line) ?? []
    const score = verdict && scoreOf(line)
    if (score) {
      const text = `Tests ${verdict}: ${score.pass} of ${score.total} checks`
      return [{ who: 'judge', kind: 'test', text, ...score }]
    }
    const [, who, at, work] = STEP_LINE.exec(line) ?? []
    return who && at && work ? stepsOf(work).map(step => ({ who, at, ...step })) : []
  })

/** Why the last run ended. Null while it runs, or if the campaign's state already tells. */
export function stopOf(lines: string[], isMissionRunning = true): string | null {
  const reason = STOP_LINE.exec(lines.findLast(isBoundary) ?? '')?.[1]?.trim()
  if (!reason || /^(?:finished|paused|budget spent)$|^needs you/.test(reason)) return null
  if (/^stopped after \d+ (?:step|round)s?$/.test(reason))
    return 'The team used up its steps for this stretch. Tap Keep going to continue.'
  if (reason.includes('nothing usable'))
    return 'The lead could not plan a mission. That usually means the engine is not installed or not signed in. Check the Engine button, then tap Keep going.'
  if (!reason.includes('waiting: missions running')) return `The run stopped: ${plain(reason, 160)}`
  return isMissionRunning
    ? 'A mission still shows as running. If no other window or computer is working on it, tap Clear the stuck mission, then Keep going.'
    : null
}

const isBoundary = (line: string) => line === RUN_MARKER || STOP_LINE.test(line)

type Step = { kind: Exclude<CampaignActivity['kind'], 'test'>; text: string }

const notesIn = (name: string): Step => ({ kind: 'note', text: `Writing notes in ${name}` })

function stepsOf(work: string): Step[] {
  const [, verb, targets] = /^(reading|editing|creating|writing)\s+(.+)$/.exec(work) ?? []
  if (verb && targets)
    return targets
      .split(', ')
      .map(target => posix.basename(target.replace(/^[`"']|[`"']$/g, '')).slice(0, 100))
      .filter(name => !['', '.', '..'].includes(name))
      .map(name =>
        verb !== 'reading' && NOTES_FILE.test(name)
          ? notesIn(name)
          : { kind: verb === 'reading' ? 'read' : 'edit', text: `${capitalizeLabel(verb)} ${name}` },
      )
  if (/^(?:searching|looking|finding)\s+\S/.test(work))
    return [{ kind: 'read', text: 'Looking through files' }]

  const [, command] = /^running:\s*(.+)$/.exec(work) ?? []
  if (!command) return []
  const [, notes] = WRITES_NOTES.exec(command) ?? []
  // Files below nuvro/ are the tool's own bookkeeping.
  if (notes) return notes.startsWith('nuvro/') ? [] : [notesIn(posix.basename(notes))]
  const isTest = /\b(?:test|jest|vitest|pytest)\b/.test(command)
  return [{ kind: 'run', text: isTest ? 'Running the tests' : 'Running a command' }]
}
