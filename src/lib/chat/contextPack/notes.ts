/** What people and members have written down in a project: open tasks, its map, lessons and journals. */
import { join } from 'node:path'
import { readdir } from '../../projects/ownFiles'
import type { Breadcrumbs, Line } from './breadcrumbs'

type Matches = (text: string) => boolean

const FIX_JOURNAL_HIT = /fail|error|stopped|interrupted|needs_followup|fix|bug/i
const LOOP_LESSON_HIT = /\b(?:loop|wake|receipt|proof|scheduler|cadence|status|blocked|stuck)\b/i
const LOOP_JOURNAL_HIT =
  /\b(?:loop|wake|receipt|proof|cadence|scheduler|blocked|stuck|failed|needs_followup|review|status)\b/i

export async function collectTodoFixItems(crumbs: Breadcrumbs, matches: Matches): Promise<void> {
  const blocks: Line[][] = []
  for (const line of inProgress(await crumbs.readLines('nuvro/TODO.md', 24_000))) {
    if (isListItem(line)) blocks.push([])
    blocks.at(-1)?.push(line)
  }
  const hits = blocks.filter(block => matches(block.map(({ text }) => text).join(' '))).slice(0, 2)
  const reason = hits.length > 0 ? 'active TODO matched fix prompt' : 'top active TODO for fix route'
  for (const block of hits.length > 0 ? hits : blocks.slice(0, 1)) crumbs.add(block.slice(0, 8), reason)
}

export async function collectMapItems(crumbs: Breadcrumbs, matches: Matches): Promise<void> {
  const lines = await crumbs.readLines('nuvro/MAP.md', 24_000)
  crumbs.add(where(lines, matches), 'MAP hit for prompt/file keyword', 8)
}

export async function collectLessonFixItems(crumbs: Breadcrumbs, matches: Matches): Promise<void> {
  const lessons = await readLessons(crumbs)
  const hits = where(lessons, matches)
  if (hits.length > 0) crumbs.add(hits.slice(-4), 'lesson matched fix prompt')
  else crumbs.add(lessons.slice(-2), 'recent lesson for fix route')
}

export async function collectLoopLessonItems(crumbs: Breadcrumbs): Promise<void> {
  const hits = where(await readLessons(crumbs), text => LOOP_LESSON_HIT.test(text))
  crumbs.add(hits.slice(-4), 'loop lesson for loop route')
}

export const collectLogFixItems = (crumbs: Breadcrumbs, matches: Matches) =>
  collectJournals(crumbs, {
    days: 3,
    enough: 6,
    isHit: text => FIX_JOURNAL_HIT.test(text) || matches(text),
    reason: 'latest log/failure line for fix route',
  })

export const collectLoopLogItems = (crumbs: Breadcrumbs) =>
  collectJournals(crumbs, {
    days: 4,
    enough: 8,
    isHit: text => LOOP_JOURNAL_HIT.test(text),
    reason: 'recent loop/status journal line for loop route',
  })

async function collectJournals(
  crumbs: Breadcrumbs,
  { days, enough, isHit, reason }: { days: number; enough: number; isHit: Matches; reason: string },
): Promise<void> {
  let taken = 0
  for (const file of (await journalFiles(crumbs.root)).slice(0, days)) {
    taken += crumbs.add(where(await crumbs.readLines(file, 16_000), isHit).slice(-4), reason)
    if (taken >= enough) return
  }
}

/** The newest first. */
async function journalFiles(root: string): Promise<string[]> {
  const newestIn = async (folder: string, form: RegExp) =>
    (await readdir(join(root, folder)).catch(() => []))
      .filter(name => form.test(name))
      .sort()
      .reverse()
      .map(name => `${folder}/${name}`)
  const years = (await newestIn('nuvro/logs', /^\d{4}$/)).slice(0, 2)
  return (await Promise.all(years.map(year => newestIn(year, /^\d{4}-\d\d-\d\d\.md$/)))).flat()
}

function inProgress(lines: Line[]): Line[] {
  const start = lines.findIndex(({ text }) => /^## In Progress\b/i.test(text))
  if (start < 0) return lines
  const end = lines.findIndex(({ text }, index) => index > start && /^(?:---|## )/.test(text))
  return lines.slice(start, end < 0 ? start + 80 : end)
}

const readLessons = async (crumbs: Breadcrumbs) =>
  (await crumbs.readLines('nuvro/lessons.md', 32_000)).filter(isListItem)

const isListItem = ({ text }: Line) => text.startsWith('- ')

const where = (lines: readonly Line[], matches: Matches) => lines.filter(({ text }) => matches(text))
