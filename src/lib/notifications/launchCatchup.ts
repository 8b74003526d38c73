/** Reports, once, what failed while the application was closed. */
import { join } from 'node:path'
import { type Fields, firstText, recordOf, textOf } from '../base/json/fields'
import { isPidAlive } from '../base/process/processIdentity'
import { sha256 } from '../base/sha256'
import { readdir, readJsonFields, writeJsonAtomic } from '../projects/ownFiles'
import { runsFolder } from '../projects/runsFolder'
import type { TarquenLoopState } from '../teamHub/loopState'
import type { NotificationCenter } from './notificationCenter'

const DEFAULT_RECEIPT_LIMIT = 25
const WATERMARK_KEEP = 500

export interface CatchupNeeds {
  center: Pick<NotificationCenter, 'emit'>
  /** The file that records what was reported. */
  watermarkPath: string
  projectRoots: () => Promise<string[]>
  /** Every quit ends the loop's process, so this must resolve only after the launch has tried to restart it. */
  loopStateAfterResume: () => Promise<TarquenLoopState | null>
  now?: () => number
}

interface Finding {
  project: string
  identity: string
  gateOrMission: string
  outcome: string
  title: string
  body: string
}

/** The watermark is saved after the rows: a crash in between repeats a failure, but never loses one. */
export async function runNotificationCatchup(needs: CatchupNeeds) {
  const { center, watermarkPath, now = Date.now } = needs
  const seen = recordOf((await readJsonFields(watermarkPath)).seen)
  const found = await collectFindings(needs)
  const findings: { fingerprint: string; title: string }[] = []
  for (const finding of found) {
    const { project, title, body } = finding
    const fingerprint = fingerprintOf(finding)
    if (fingerprint in seen) continue
    const dedupeKey = `catchup:${fingerprint}`
    const emitted = await center
      .emit({ kind: 'catchup', source: 'catchup', title, body, dedupeKey, meta: { fingerprint, project } })
      // The next launch finds the failure again.
      .catch(() => null)
    if (!emitted?.ok) continue
    seen[fingerprint] = now()
    findings.push({ fingerprint, title })
  }
  if (findings.length > 0) await writeWatermark(watermarkPath, seen)
  return { scanned: found.length, emitted: findings.length, findings }
}

async function collectFindings({ loopStateAfterResume, projectRoots }: CatchupNeeds): Promise<Finding[]> {
  const findings = deadLoop(await loopStateAfterResume())
  for (const root of await projectRoots()) findings.push(...(await failedHealthTicks(root)))
  return findings
}

function deadLoop(loop: TarquenLoopState | null): Finding[] {
  if (loop?.on !== true || isPidAlive(loop.pid)) return []
  const project = textOf(loop.projectPath)
  return [
    {
      project,
      identity: `loop-state:${project}:${loop.startedAt || loop.resumedAt || ''}`,
      gateOrMission: 'loop-state',
      outcome: 'dead',
      title: 'Background loop stopped',
      body: 'The team loop is set to run but nothing is alive. Open Nuvro to resume it.',
    },
  ]
}

async function failedHealthTicks(project: string): Promise<Finding[]> {
  const folder = runsFolder(project)
  const names = (await readdir(folder).catch(() => []))
    .filter(name => name.startsWith('health-tick-') && name.endsWith('.json'))
    .sort()
    .reverse()
    .slice(0, DEFAULT_RECEIPT_LIMIT)
  const receipts = await Promise.all(names.map(name => readJsonFields(join(folder, name))))
  return receipts.flatMap((receipt, index) => {
    if (receipt.ok !== false) return []
    const gate = firstText(receipt, ['gate', 'mission']) || 'unknown'
    const status = textOf(receipt.status) || 'failed'
    return {
      project,
      identity: textOf(receipt.receiptPath) || names[index]!,
      gateOrMission: gate,
      outcome: status,
      title: `Health check failed: ${gate}`,
      body: `Gate "${gate}" ended ${status} at ${receipt.finishedAt || 'unknown time'}.`,
    }
  })
}

const fingerprintOf = ({ project, identity, gateOrMission, outcome }: Finding): string =>
  sha256([project, identity, gateOrMission, outcome].join('|')).slice(0, 24)

async function writeWatermark(file: string, seen: Fields): Promise<void> {
  const newest = Object.entries(seen)
    .sort(([, one], [, other]) => Number(other) - Number(one))
    .slice(0, WATERMARK_KEEP)
  await writeJsonAtomic(file, { seen: Object.fromEntries(newest) })
}
