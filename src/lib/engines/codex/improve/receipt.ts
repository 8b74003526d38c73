/** The file that an improvement run leaves in its project, and the short form of it that a window gets. */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { LocalCodexImproveResult } from '../../../../types'
import { type Fields, listOf, numberOf, recordOf, textOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { isoFileStamp } from '../../../base/text/timeTexts'
import { mkdir, readdir, readJsonFileAsync, writeFileAtomic } from '../../../projects/ownFiles'
import { runsFolder } from '../../../projects/runsFolder'

const RECEIPT_NAME = /^local-codex-improve-.*\.json$/

export type Preflight = NonNullable<LocalCodexImproveResult['preflight']>

export type Tails = { stdoutTail: string; stderrTail: string }

export type Check = Tails & { status: 'passed' | 'failed'; command?: string; error?: string }

export type ImproveReceipt = {
  schema: 'tarquen.local_codex_improve.v1'
  ok: boolean
  status: 'started' | 'blocked' | 'failed' | 'no_change' | 'candidate_ready' | 'error'
  decision: 'hold' | 'review_candidate'
  projectPath: string
  worktreePath: string
  worktreeSource: string
  candidateHead: string
  candidateHeadShort: string
  model: string
  reasoningEffort: string
  createdAt: string
  preflight?: Preflight
  codex?: Tails & { ok: boolean; status: number | null; durationMs: number; timedOut: boolean; error: string }
  verifier: Check | null
  diffCheck?: Check
  statusCheck?: Check
  filesChanged: string[]
  reviewableFilesChanged: string[]
  generatedStateFilesChanged: string[]
  error: string
  durationMs?: number
}

export async function writeLocalCodexImproveReceipt(receipt: ImproveReceipt) {
  const folder = runsFolder(receipt.projectPath)
  const written = {
    ...receipt,
    failedGate: localCodexImproveFailedGate(receipt),
    holdReason: localCodexImproveHoldReason(receipt),
    receiptPath: join(folder, `local-codex-improve-${isoFileStamp(new Date(receipt.createdAt))}.json`),
  }
  await mkdir(folder, { recursive: true })
  await writeFileAtomic(written.receiptPath, JSON.stringify(written, null, 2), { replaceLink: true })
  return written
}

/** Null when there is none, or the newest can't be read. */
export async function newestReceiptIn(projects: readonly string[]): Promise<LocalCodexImproveResult | null> {
  const files = await Promise.all(projects.map(project => receiptFilesIn(runsFolder(project))))
  const [newest] = files.flat().sort((a, b) => b.changedAt - a.changedAt)
  const receipt = newest && (await readJsonFileAsync(newest.path))
  return isRecord(receipt) ? compactLocalCodexImproveReceipt(receipt) : null
}

export function compactLocalCodexImproveReceipt(receipt: Fields): LocalCodexImproveResult {
  const text = (field: string) => textOf(receipt[field])
  const statusOf = (check: string) => textOf(recordOf(receipt[check]).status)
  return {
    status: text('status') || 'unknown',
    decision: text('decision'),
    projectPath: text('projectPath'),
    worktreePath: text('worktreePath'),
    receiptPath: text('receiptPath'),
    worktreeSource: text('worktreeSource'),
    candidateHead: text('candidateHead'),
    candidateHeadShort: text('candidateHeadShort') || text('candidateHead').slice(0, 12),
    failedGate: localCodexImproveFailedGate(receipt),
    holdReason: localCodexImproveHoldReason(receipt),
    codexStatus: codexStatusOf(receipt.codex),
    diffCheckStatus: statusOf('diffCheck'),
    verifierStatus: statusOf('verifier'),
    statusCheckStatus: statusOf('statusCheck'),
    model: text('model'),
    reasoningEffort: text('reasoningEffort'),
    filesChanged: sizeOf(receipt.filesChanged),
    reviewableFilesChanged: sizeOf(receipt.reviewableFilesChanged),
    generatedStateFilesChanged: sizeOf(receipt.generatedStateFilesChanged),
    preflight: isRecord(receipt.preflight) ? compactPreflight(receipt.preflight) : null,
    durationMs: numberOf(receipt.durationMs),
    createdAt: text('createdAt') || null,
    error: text('error'),
  }
}

function localCodexImproveFailedGate(receipt: Fields): string {
  const hasFailed = (check: string) => recordOf(receipt[check]).status === 'failed'
  const gates = {
    preflight: recordOf(receipt.preflight).ok === false,
    status_check: hasFailed('statusCheck'),
    codex: codexStatusOf(receipt.codex) === 'failed',
    diff_check: hasFailed('diffCheck'),
    verifier: hasFailed('verifier'),
    no_change: receipt.status === 'no_change',
  }
  return Object.entries(gates).find(([, applies]) => applies)?.[0] ?? ''
}

function localCodexImproveHoldReason(receipt: Fields): string {
  if (receipt.status !== 'no_change') return ''
  if (sizeOf(receipt.generatedStateFilesChanged) > 0 && sizeOf(receipt.reviewableFilesChanged) === 0)
    return 'generated_state_only'
  return sizeOf(receipt.filesChanged) === 0 ? 'no_candidate_changes' : 'no_reviewable_changes'
}

function codexStatusOf(run: unknown): string {
  if (!isRecord(run)) return ''
  return (run.ok ?? (run.status === 0 && !run.error)) ? 'passed' : 'failed'
}

function compactPreflight(audit: Fields): Preflight {
  const first = (paths: unknown) => listOf<string>(paths).slice(0, 12)
  return {
    ok: audit.ok !== false,
    reason: textOf(audit.reason),
    sourceRef: textOf(audit.sourceRef),
    sourceHead: textOf(audit.sourceHead),
    sourceHeadShort: textOf(audit.sourceHeadShort),
    conflicts: first(audit.conflicts),
    trackedChanges: first(audit.trackedChanges),
    generatedStateChanges: first(audit.generatedStateChanges),
  }
}

const sizeOf = (listOrCount: unknown): number => numberOf(listOrCount) ?? listOf(listOrCount).length

/** Most projects have no such folder, and a file may go while it is listed. */
async function receiptFilesIn(folder: string) {
  const names = (await readdir(folder).catch(() => [])).filter(name => RECEIPT_NAME.test(name))
  return Promise.all(
    names.map(async name => {
      const path = join(folder, name)
      return { path, changedAt: (await stat(path).catch(() => undefined))?.mtimeMs ?? 0 }
    }),
  )
}
