/** The latest work of a project's loops, read from their receipts. It runs nothing and writes nothing. */
import { join } from 'node:path'
import type { OrbLoopFeed } from '../../../types'
import { firstText, recordOf } from '../../base/json/fields'
import { readdir, readJsonStrict } from '../../projects/ownFiles'
import { runsFolder } from '../../projects/runsFolder'
import { readTeamHubLoopControl } from '../../teamHub/loop/control/pauseSwitch'
import { LOOP_RECEIPT_PREFIXES, summarizeLoopReceipt } from './receiptSummaries'

interface Receipt {
  name: string
  payload: unknown
}

const SCHEMA = 'tarquen.orb_loop_feed.v1'
const ORB_LOOP_FEED_SCAN = 24
const MAX_FEED_ROWS = 8
const MAX_BRAKE_RECEIPTS = 8
const BRAKE = 'team-hub-loop-control-'

export const failedLoopFeed = (error: string): OrbLoopFeed => ({ ok: false, schema: SCHEMA, rows: [], error })

/** A busy project has thousands of receipts, so only their names decide which are opened. */
export async function readOrbLoopFeed(root: string): Promise<OrbLoopFeed> {
  const folder = runsFolder(root)
  const names = (await readdir(folder).catch(() => []))
    .filter(isLoopReceiptName)
    .map(name => ({ name, time: receiptTimeFromName(name) }))
    .sort((one, other) => other.time - one.time)
    .map(({ name }) => name)
  // An open Team view writes a receipt about the brake every minute. These must not push out the work.
  const olderOfBrake = new Set(names.filter(name => name.startsWith(BRAKE)).slice(MAX_BRAKE_RECEIPTS))
  const newest = names.filter(name => !olderOfBrake.has(name)).slice(0, ORB_LOOP_FEED_SCAN)
  const receipts: Receipt[] = []
  for (const name of newest) {
    const read = await readJsonStrict(join(folder, name))
    if (read.ok && !read.missing) receipts.push({ name, payload: read.json })
  }
  const olderChecks = receipts.filter(isStatusCheck).slice(1)
  const { paused } = await readTeamHubLoopControl(root)
  return { ...buildOrbLoopFeed(receipts.filter(receipt => !olderChecks.includes(receipt))), paused }
}

function buildOrbLoopFeed(receipts: Receipt[]): OrbLoopFeed {
  const rows = receipts
    .map(({ name, payload }) => {
      const written = firstText(recordOf(payload), ['createdAt', 'created_at', 'at', 'finished_at'])
      const time = receiptTimeFromName(name) || Date.parse(written) || 0
      const at = written || (time > 0 ? new Date(time).toISOString() : null)
      return { time, row: { id: name, at, ...summarizeLoopReceipt(name, payload), proof: name } }
    })
    .sort((one, other) => other.time - one.time)
  return { ok: true, schema: SCHEMA, rows: rows.slice(0, MAX_FEED_ROWS).map(({ row }) => row) }
}

const isStatusCheck = ({ name, payload }: Receipt) =>
  name.startsWith(BRAKE) && recordOf(payload).action === 'status'

const isLoopReceiptName = (name: string) =>
  name.endsWith('.json') && LOOP_RECEIPT_PREFIXES.some(prefix => name.startsWith(prefix))

function receiptTimeFromName(name: string): number {
  const [, day, hour, minute, second, ms] = /(\d{4}-\d\d-\d\d)T(\d\d)-(\d\d)-(\d\d)-(\d{3})Z/.exec(name) ?? []
  return day ? Date.parse(`${day}T${hour}:${minute}:${second}.${ms}Z`) || 0 : 0
}
