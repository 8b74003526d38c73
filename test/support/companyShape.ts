import { mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Fields } from '../../src/lib/base/json/fields'
import { DOCUMENTS, SOURCE_TASK } from '../../src/lib/companyShape/batch'
import { buildCompanyShapeStatus } from '../../src/lib/companyShape/packet/buildStatus'
import { temporaryFolder } from './temporaryFolder'

/** A project in which steps of the batch have left their receipts. Its clock stands still at `now`. */
export function batchProject(root = temporaryFolder(), now = Date.now()) {
  let written = 0
  const ago = (seconds: number) => new Date(now - seconds * 1000).toISOString()

  function write(path: string, content: unknown): string {
    const file = join(root, path)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content))
    // Each file is newer than the one before, however coarse the disk's clock.
    const time = now / 1000 - 3600 + written++
    utimesSync(file, time, time)
    return file
  }

  /** Answers its path. Names count down, so that no code can rest on their order. */
  function receipt(kind: string, fields: Fields = {}): string {
    const path = `nuvro/runs/feedback-batch-${kind}-${9999 - written}.json`
    return write(path, { generatedAt: ago(0), receiptPath: join(root, path), ...fields })
  }

  return {
    root,
    now,
    ago,
    write,
    receipt,
    /** Ready, if a preflight of this age allows it. */
    lanePacket: (laneId: string, ageSeconds = 0, fields: Fields = {}) =>
      receipt(`lane-packet-${laneId}`, {
        approvalAsk: `Approve controlled merge/deploy/live canary for ${laneId} only, or hold?`,
        readiness: { state: 'ready-for-human-decision', lanePrsReady: true },
        freshness: {
          preflightFreshness: { generatedAt: ago(ageSeconds) },
          laneIntegration: { currentWithLatestPreflight: true },
        },
        ...fields,
      }),
    integratedOn: (sha: string) =>
      write(DOCUMENTS.integrationReport, `> Status: local-integration-clean\n\nbase: origin/master ${sha}\n`),
    /** All the notes of the source task. */
    notes: (...messages: Fields[]) =>
      write('.nuvro/state/tasks.projection.json', {
        tasks: [{ id: 'a1', display_id: SOURCE_TASK, messages }],
      }),
    status: () => buildCompanyShapeStatus(root, now),
  }
}

export type BatchProject = ReturnType<typeof batchProject>
