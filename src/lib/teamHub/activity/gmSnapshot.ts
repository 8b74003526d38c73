/** The whole team right now, from the project's files: who works, what was done today, and today's counts. */
import type { GmFeedItem, GmRosterMember, GmSnapshot } from '../../../types'
import { type Fields, firstText, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { sortedBy } from '../../base/lists'
import { readFrontMatter } from '../../base/text/frontMatter'
import { oneLine } from '../../base/text/plainText'
import { isLeaseCurrent } from '../../memberRuns/lease/leaseHolder'
import { memberLoopFilePath } from '../../memberRuns/loopFiles'
import { memberProfilePath, teamFolder } from '../../members/memberFiles'
import { readdir, readTextUnlessMissing } from '../../projects/ownFiles'
import { readLedgers, scanLedger } from './ledgers'
import { computeTeamScoreboard, type DayOptions, memberOfTick, type Tick, ticksOfDay } from './scoreboard'

export const GM_SNAPSHOT_SCHEMA = 'tarquen.gm_snapshot.v1'

const FEED_ITEMS = 60

/** Missing files count as empty. Rejects when a file exists but can't be read. */
export async function readGmSnapshot(
  root: string,
  { now = Date.now(), timeZone }: DayOptions = {},
): Promise<GmSnapshot> {
  const [roster, ledgers] = await Promise.all([readRoster(root, now), readLedgers(root)])
  const counted = computeTeamScoreboard({ ...ledgers, now, timeZone })
  const { generatedAt, day, ticks, completed, failed, accepted, scanCapped } = counted
  const today = ticksOfDay(scanLedger(ledgers.feedText).entries, day, timeZone)
  return {
    schema: GM_SNAPSHOT_SCHEMA,
    generatedAt,
    day,
    roster,
    feed: sortedBy(today, tick => -Date.parse(textOf(tick.created_at)))
      .slice(0, FEED_ITEMS)
      .map(feedItemOf),
    scoreboard: { ticks, completed, failed, accepted, scanCapped },
    empty: roster.length === 0 && ticks === 0,
  }
}

/** Working members first. */
async function readRoster(root: string, now: number): Promise<GmRosterMember[]> {
  const entries = await readdir(teamFolder(root), { withFileTypes: true }).catch(() => [])
  const members = await Promise.all(
    entries.filter(entry => entry.isDirectory()).map(({ name }) => readMember(root, name, now)),
  )
  const byName = members.filter(member => member !== null).sort((a, b) => a.name.localeCompare(b.name))
  return sortedBy(byName, ({ status }) => Number(status !== 'working'))
}

async function readMember(root: string, slug: string, now: number): Promise<GmRosterMember | null> {
  const profile = await readTextUnlessMissing(memberProfilePath(root, slug))
  if (!profile) return null
  const readLoopFile = async (kind: 'latest' | 'lock') =>
    recordOf(jsonOf(await readTextUnlessMissing(memberLoopFilePath(root, slug, kind))))
  const [latest, lock] = await Promise.all([readLoopFile('latest'), readLoopFile('lock')])
  const { name = '', role = '' } = readFrontMatter(profile).fields
  return {
    slug,
    name: oneLine(name, 80) || slug,
    role: oneLine(role, 120),
    status: memberStatusFromLoopState(latest, lock, now),
    workingOn: oneLine(textOf(recordOf(latest.active_goal).title) || textOf(latest.next_step), 160) || null,
    lastActiveAt:
      textOf(recordOf(latest.reflection).recorded_at) ||
      firstText(latest, ['finished_at', 'started_at']) ||
      null,
  }
}

function memberStatusFromLoopState(latest: Fields, lock: Fields, now: number): GmRosterMember['status'] {
  if (isLeaseCurrent(lock, now)) return 'working'
  const status = textOf(latest.status).toLowerCase()
  if (status === 'blocked_on_human' || latest.blocked_on_human === true || latest.needs_user === true)
    return 'needs_you'
  return status === 'failed' ? 'blocked' : 'ready'
}

const feedItemOf = (tick: Tick): GmFeedItem => ({
  id: textOf(tick.id) || `${memberOfTick(tick)}-${tick.created_at}`,
  member: memberOfTick(tick),
  kind: tick.kind,
  ok: tick.kind === 'result' && tick.ok !== false,
  title: oneLine(textOf(tick.title), 160),
  content: oneLine(textOf(tick.content), 280),
  createdAt: textOf(tick.created_at),
})
