/** What loops have left in a project: their state and their receipts, each file as one short line. */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { recordOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { readdir } from '../../projects/ownFiles'
import type { Breadcrumbs } from './breadcrumbs'

const CONTROL_FILES = [
  '.nuvro/state/team-hub-loop-control.json',
  '.nuvro/state/team-hub-loop-duration.json',
  '.nuvro/state/team-commander-supervisor.json',
]

const RECEIPT_PREFIXES = [
  'team-hub-loop-runner-',
  'team-hub-loop-cadence-',
  'team-hub-loop-control-',
  'team-hub-loop-duration-start-',
  'team-hub-loop-duration-stop-',
  'member-wake-',
  'member-loop-',
  'night-run-',
  'overnight-validation-',
]

const TOLD_FIELDS = [
  'kind ok status state mode createdAt updatedAt paused reason goal proof blocker nextWakeAt lastWakeAt receiptPath',
  'runnableCount selectedCount executedCount skippedCount intervalMinutes',
].flatMap(names => names.split(' '))

export async function collectLoopStateItems(crumbs: Breadcrumbs): Promise<void> {
  await addLoopFiles(crumbs, CONTROL_FILES, 'current loop/control state for loop route')
  const members = await newestFiles(crumbs.root, '.nuvro/state/member-loops', name =>
    name.endsWith('.latest.json'),
  )
  await addLoopFiles(crumbs, members.slice(0, 4), 'latest member loop state for loop route')
}

export async function collectLoopReceiptItems(crumbs: Breadcrumbs): Promise<void> {
  const folder = 'nuvro/runs'
  const isReceipt = (name: string) =>
    name.endsWith('.json') && RECEIPT_PREFIXES.some(prefix => name.startsWith(prefix))
  const receipts = await newestFiles(crumbs.root, folder, isReceipt)
  const newestOfEachKind = RECEIPT_PREFIXES.flatMap(prefix =>
    receipts.filter(file => file.startsWith(`${folder}/${prefix}`)).slice(0, 2),
  )
  const chosen = receipts.filter(file => newestOfEachKind.includes(file)).slice(0, 8)
  await addLoopFiles(crumbs, chosen, 'latest loop/run receipt for loop route')
}

async function addLoopFiles(crumbs: Breadcrumbs, files: readonly string[], reason: string): Promise<void> {
  for (const file of files)
    crumbs.add(
      [{ file, line: null, text: compactLoopPayload(jsonOf(await crumbs.read(file, 64_000))) }],
      reason,
    )
}

async function newestFiles(
  root: string,
  folder: string,
  isWanted: (name: string) => boolean,
): Promise<string[]> {
  const entries = await readdir(join(root, folder), { withFileTypes: true }).catch(() => [])
  const files = await Promise.all(
    entries
      .filter(entry => entry.isFile() && isWanted(entry.name))
      .map(async ({ name }) => ({
        file: `${folder}/${name}`,
        changedAt: (await stat(join(root, folder, name)).catch(() => null))?.mtimeMs ?? 0,
      })),
  )
  return files.sort((one, other) => other.changedAt - one.changedAt).map(({ file }) => file)
}

/** Each level doubles the quoting of those below it, and what lies this deep is cut off anyway. */
const DEEPEST = 6

function compactLoopPayload(value: unknown, depth = 0): string {
  if (typeof value !== 'object' || value === null) return String(value ?? '')
  const fields = recordOf(value)
  const { actions, skipped, ticks, summary, latestWakeDecision } = fields
  const nested = (inner: unknown) => (depth < DEEPEST ? compactLoopPayload(inner, depth + 1) : '')
  const firstOf = (list: unknown) =>
    Array.isArray(list) ? list.slice(0, 3).map(compactLoopAction) : undefined
  return JSON.stringify({
    ...Object.fromEntries(TOLD_FIELDS.map(name => [name, fields[name]])),
    actions: firstOf(actions),
    skipped: firstOf(skipped),
    ...(Array.isArray(ticks) && {
      tickCount: ticks.length,
      latestTick: nested(recordOf(ticks.at(-1)).summary || ticks.at(-1)),
    }),
    summary: isRecord(summary) ? nested(summary) : undefined,
    latestWakeDecision: isRecord(latestWakeDecision) ? nested(latestWakeDecision) : undefined,
  })
}

function compactLoopAction(action: unknown): unknown {
  if (!isRecord(action)) return action
  return {
    kind: action.kind || action.type || null,
    title: action.title || action.label || action.commandText || action.nextCheckLine || null,
    state: action.state || action.status || null,
    executed: typeof action.executed === 'boolean' ? action.executed : null,
    receiptPath: action.receiptPath || null,
  }
}
