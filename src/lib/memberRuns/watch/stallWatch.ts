/** Tells the person, once for each stall, that a member who should keep working hasn't been checked on for too long. */
import { stat } from 'node:fs/promises'
import { DAY_MS, MINUTE_MS } from '../../base/durations'
import { sha256 } from '../../base/sha256'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { readProjectMemberLoopsState } from '../../members/loops/loopsState'
import { normalizeMemberAlwaysOnState } from '../../members/roster/alwaysOnState'
import type { NotificationCenter } from '../../notifications/notificationCenter'
import { backgroundRest } from '../launchAgent/backgroundRest'
import { memberLoopFilePath } from '../loopFiles'
import { type Clocks, createAwakeClock, SAMPLE_MS } from './awakeClock'

/** In intervals of awake time. */
const STALL_FACTOR = 2.5
const CHECK_MS = 120_000
const ROW_LIFETIME_MS = 7 * DAY_MS

export interface StallWatchNeeds extends Clocks {
  center: Pick<NotificationCenter, 'ready' | 'list' | 'emit'>
  projectRoots: () => Promise<string[]>
}

export function createTeammateStallWatch({
  center,
  projectRoots,
  now = Date.now,
  monotonic,
}: StallWatchNeeds) {
  const clock = createAwakeClock({ now, monotonic })
  /** A row that was folded into a digest can't be found by its key. */
  const told = new Set<string>()

  async function stallFinding(root: string, slug: string, row: unknown) {
    const state = normalizeMemberAlwaysOnState(row)
    const { on, lastTickAt, intervalMinutes } = state
    const isStalled = (since: number) => clock.awakeSince(since) > STALL_FACTOR * intervalMinutes * MINUTE_MS
    const lastCheck = Date.parse(lastTickAt ?? '')
    if (!on || !lastCheck || !isStalled(lastCheck)) return null
    const lastRun = Math.max(lastCheck, await lastSignOfWork(root, slug))
    if (!isStalled(lastRun) || (await backgroundRest(root, slug, state, now()))) return null
    return {
      stallId: `${slug}|${new Date(lastRun).toISOString()}`,
      title: `${teammateName(slug)} has not run since ${clockLabel(new Date(lastRun), new Date(now()))}`,
    }
  }

  async function check(): Promise<void> {
    clock.sample()
    await center.ready()
    const known = new Set(center.list().map(({ dedupeKey }) => dedupeKey))
    for (const root of await projectRoots()) {
      for (const [slug, row] of Object.entries((await readProjectMemberLoopsState(root)).members)) {
        const stall = await stallFinding(root, slug, row)
        if (!stall) continue
        const digest = sha256(`${root}|${stall.stallId}`)
        const dedupeKey = `stall:${digest.slice(0, 24)}`
        if (told.has(dedupeKey) || known.has(dedupeKey)) continue
        const { ok } = await center.emit({
          kind: 'teammate-stall',
          source: 'catchup',
          title: stall.title,
          body: 'Keep working is on. No run has started.',
          dedupeKey,
          priority: 'banner',
          ttlMs: ROW_LIFETIME_MS,
          meta: { project: root },
        })
        if (ok) told.add(dedupeKey)
      }
    }
  }

  /** The returned function ends it. What a failed check didn't tell, the next one does. */
  function start(): () => void {
    const timers = [
      setInterval(clock.sample, SAMPLE_MS).unref(),
      setInterval(() => check().catch(() => {}), CHECK_MS).unref(),
    ]
    return () => timers.forEach(clearInterval)
  }

  return { sample: clock.sample, check, start }
}

/** Only the application's own timer notes its checks. A launch agent's run renews its lease, and leaves its record. */
async function lastSignOfWork(root: string, slug: string): Promise<number> {
  const files = [memberLoopFilePath(root, slug, 'lock'), memberLoopFilePath(root, slug, 'latest')]
  const times = files.map(file =>
    stat(file).then(
      ({ mtimeMs }) => Math.floor(mtimeMs),
      () => 0,
    ),
  )
  return Math.max(...(await Promise.all(times)))
}

const teammateName = (slug: string) =>
  slug.split(/[-_]+/).filter(Boolean).map(capitalizeLabel).join(' ') || 'A teammate'

function clockLabel(time: Date, today: Date): string {
  const clock = time.toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' }).replace(/\s/g, ' ')
  if (time.toDateString() === today.toDateString()) return clock
  return `${time.toLocaleDateString('en-US', { month: 'short', day: 'numeric' })}, ${clock}`
}
