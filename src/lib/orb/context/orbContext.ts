/** The home stage's greeting, made from a project's plain files without a model or the network. */
import { join } from 'node:path'
import type { OrbContext } from '../../../types'
import { readsOutside } from '../../base/files/outside'
import { readdir, readFilePrefix, readJsonStrict } from '../../projects/ownFiles'
import { isTaskProjection, taskProjectionPath } from '../../tasks/projection/taskProjection'
import { type ProjectFacts, type ProjectReading, projectFacts } from './projectFacts'
import { rankMoves } from './rankMoves'

const SCHEMA = 'tarquen.orb_context.v1'
const NOW_MD_CHARACTERS = 8000
const MAX_BYTES_PER_CHARACTER = 3
const MAX_MEMBER_LOOPS = 12

export const UNREADABLE_PROJECT: OrbContext = {
  schema: SCHEMA,
  greeting_facts: {},
  beats: ["I couldn't read the project. Say what you need."],
  suggestions: [],
}

/** Creates nothing, and treats unreadable files as empty. */
export async function collectOrbContext(
  root: string | null,
  known: Pick<ProjectReading, 'threads' | 'now'>,
): Promise<OrbContext> {
  if (!root) return buildOrbContext(known)
  const [nowMd, projection, memberLoops] = await Promise.all([
    readNotes(root).catch(() => ''),
    readJson(taskProjectionPath(root)),
    readMemberLoops(join(root, '.nuvro/state/member-loops')),
  ])
  const tasks = isTaskProjection(projection) ? projection.tasks : []
  return buildOrbContext({ ...known, nowMd: nowMd.slice(0, NOW_MD_CHARACTERS), tasks, memberLoops })
}

async function readNotes(root: string): Promise<string> {
  const path = join(root, 'now.md')
  if (await readsOutside(path, root)) return ''
  return readFilePrefix(path, NOW_MD_CHARACTERS * MAX_BYTES_PER_CHARACTER)
}

export function buildOrbContext(reading: ProjectReading): OrbContext {
  const facts = projectFacts(reading)
  return {
    schema: SCHEMA,
    greeting_facts: {
      threadCount: facts.threads.length,
      warmThreadCount: facts.warm.length,
      reviewCount: facts.review.length,
      doingCount: facts.doing.length,
      certifiedReviewCount: facts.certified.length,
      stalledDoingCount: facts.stale.length,
      failedCount: facts.failed.length,
      loopCount: facts.loopCount,
      hasNow: facts.hasNow,
      hasJournalToday: facts.hasJournalToday,
    },
    beats: beatsOf(facts),
    suggestions: rankMoves(facts),
  }
}

function beatsOf({ warm, review, doing, loopCount }: ProjectFacts): string[] {
  const sentence = (count: number, one: string, many: string) =>
    count === 0 ? [] : [count === 1 ? one : `${count} ${many}`]
  const sentences = [
    ...sentence(warm.length, 'One thread is warm.', 'threads are warm.'),
    ...sentence(review.length, 'One task waits for review.', 'tasks wait for review.'),
    ...sentence(doing.length, 'One task is mid-flight.', 'tasks are mid-flight.'),
    ...sentence(loopCount, 'One member loop ran recently.', 'member loops ran recently.'),
  ]
  return sentences.length > 0
    ? [sentences.slice(0, 2).join(' '), 'Tap the next move.']
    : ['Quiet workspace. Nothing is mid-flight.', 'Tap a starting move, or say it your way.']
}

async function readMemberLoops(folder: string): Promise<unknown[]> {
  const names = await readdir(folder).catch(() => [])
  const latest = names.filter(name => name.endsWith('.latest.json')).slice(0, MAX_MEMBER_LOOPS)
  return Promise.all(latest.map(name => readJson(join(folder, name))))
}

const readJson = (path: string) => readJsonStrict(path).then(read => (read.ok ? read.json : null))
