/** Who is working now, from the members' leases, and who worked on a past day, from their receipts. */
import { join } from 'node:path'
import type { WorldReplayRun } from '../../../types'
import { DAY_MS, MINUTE_MS } from '../../base/durations'
import { demand, ifMissing } from '../../base/errors'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { tickOfReceipt } from '../../memberRuns/receipt/tickReceipt'
import { runsFolder } from '../../projects/runsFolder'
import { canonicalFolder, readWorldDirectory, readWorldRecord } from '../safeRead'
import { cutLabel, isSlug, timeOf } from '../text'

const MOST_LIVE = 200
const MOST_RUNS = 300

export interface WorldLiveNeeds {
  isPidAlive(pid: number): boolean
  isRunningInApp(root: string, slug: string): boolean
  now?(): number
}

export type ReadWorldLive = ReturnType<typeof createWorldLiveReader>

export function createWorldLiveReader({ isPidAlive, isRunningInApp, now = Date.now }: WorldLiveNeeds) {
  return async function readWorldLive(folder: string) {
    const root = await canonicalFolder(folder)
    const loops = join(root, '.nuvro/state/member-loops')
    const named = (await namesIn(root, loops)).map(name => /^(.+)\.(?:lock|latest)\.json$/.exec(name)?.[1])
    const slugs = [...new Set(named.filter(slug => isSlug(slug)))].slice(0, MOST_LIVE).sort()
    const read = (name: string) => readWorldRecord(root, join(loops, name), 262_144).catch((): Fields => ({}))
    const checkedAt = now()
    const working = []
    for (const slug of slugs) {
      const { pid, expires_at_ms: expires, started_at: started } = await read(`${slug}.lock.json`)
      const isHeld =
        Number(expires) > checkedAt && Number.isSafeInteger(pid) && Number(pid) > 0 && isPidAlive(Number(pid))
      if (!isHeld && !isRunningInApp(root, slug) && !isRunningInApp(folder, slug)) continue
      const since = timeOf(started) === undefined ? null : textOf(started)
      working.push({ slug, since, workingOn: goalOf(await read(`${slug}.latest.json`), 4) })
    }
    return { checkedAt: iso(checkedAt), working }
  }
}

/** The 24 hours up to the newest run, or to the newest one at or before `before`. */
export async function readWorldReplay(folder: string, { before }: Fields) {
  const latest = typeof before === 'string' ? timeOf(before) : Infinity
  demand(latest !== undefined, 'That is no time.')
  const root = await canonicalFolder(folder)
  const receipts = runsFolder(root)
  const eligible = (await namesIn(root, receipts))
    .flatMap(name => {
      const tick = tickOfReceipt(name)
      return tick && isSlug(tick.slug) && tick.at <= latest ? [{ name, ...tick }] : []
    })
    .sort((a, b) => b.at - a.at)
  const runs: WorldReplayRun[] = []
  const to = eligible[0]?.at
  if (to === undefined) return { from: null, to: null, runs, earlier: false }

  const inDay = eligible.filter(({ at }) => at > to - DAY_MS)
  const shown = inDay.slice(0, MOST_RUNS)
  for (const { name, slug, at } of shown) {
    const receipt = await readWorldRecord(root, join(receipts, name), 524_288).catch(() => null)
    if (receipt?.member === slug) runs.push(runOf(receipt, slug, at))
  }
  runs.sort((a, b) => Date.parse(a.start) - Date.parse(b.start))
  return {
    from: iso(to - DAY_MS),
    to: iso(to),
    runs,
    earlier: eligible.length > shown.length,
    capped: inDay.length > shown.length,
  }
}

function runOf(receipt: Fields, slug: string, stampedAt: number): WorldReplayRun {
  const start = timeOf(receipt.started_at) ?? stampedAt
  const finished = timeOf(receipt.finished_at) ?? -Infinity
  return {
    slug,
    start: iso(start),
    end: iso(finished >= start && finished <= start + DAY_MS ? finished : start + MINUTE_MS),
    goal: goalOf(receipt, 8),
    changed: receipt.useful_change === true,
    ok: receipt.ok !== false && receipt.status !== 'failed',
  }
}

const goalOf = (run: Fields, guard: number) =>
  cutLabel(recordOf(run.active_goal).title, 120, guard) || cutLabel(run.next_step, 120, guard) || null

const namesIn = async (root: string, directory: string) =>
  ((await readWorldDirectory(root, directory).catch(ifMissing)) ?? []).map(({ name }) => name)

const iso = (time: number) => new Date(time).toISOString()
