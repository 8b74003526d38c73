/** Whether the work that a conversation requested was done: by a turn's receipt, or by a changed file. */
import { readFile, stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { readJsonLinesFile } from '../../base/files/jsonLinesFile'
import { walkJsonFiles } from '../../base/files/walkJsonFiles'
import { hasText, listOf, numberOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import type { Result, SelfTestRun } from '../frame/driver'
import { poll } from '../frame/poll'

const TIMED_OUT = 'voice smoke timed out waiting for receipt/file post-check'

export interface PostCheck {
  expectedReceiptPattern: string
  expectedFile: string
  expectedFileText: string
  /** Earlier receipts and changes don't count. */
  sinceMs: number
  timeoutMs: number
}

export async function waitForVoiceSmokePostCheck(
  { appPath, dataFolder }: Pick<SelfTestRun, 'appPath' | 'dataFolder'>,
  { expectedReceiptPattern, expectedFile, expectedFileText, sinceMs, timeoutMs }: PostCheck,
): Promise<Result> {
  let found = {}
  async function hasLanded() {
    const [receipt, file] = await Promise.all([
      expectedReceiptPattern ? latestVoiceSmokeReceipt(dataFolder, expectedReceiptPattern, sinceMs) : null,
      expectedFile ? voiceSmokeFileMatch(resolve(appPath, expectedFile), expectedFileText, sinceMs) : null,
    ])
    found = { receipt, file }
    return (receipt || !expectedReceiptPattern) && (file || !expectedFile)
  }
  if (await poll(hasLanded, { everyMs: 1000, withinMs: timeoutMs })) return { ok: true, ...found }
  const workerError = await voiceSmokeTurnError(dataFolder, sinceMs)
  const error = workerError ? `${TIMED_OUT}; worker turn_end error: ${workerError.error}` : TIMED_OUT
  return { ok: false, error, workerError, ...found }
}

async function latestVoiceSmokeReceipt(dataFolder: string, pattern: string, sinceMs: number) {
  let newest: Awaited<ReturnType<typeof freshMatch>>
  for (const path of await walkJsonFiles(join(dataFolder, 'receipts'), Infinity)) {
    const match = await freshMatch(path, pattern, sinceMs)
    if (match && match.mtimeMs >= (newest?.mtimeMs ?? 0)) newest = match
  }
  if (!newest) return null
  const { path, mtimeMs, text } = newest
  const receipt = jsonOf(text)
  if (!isRecord(receipt)) return { path, mtimeMs }
  const { status, success, files_changed, score } = receipt
  return {
    path,
    mtimeMs,
    status: textOf(status),
    success,
    filesChanged: listOf(files_changed),
    score: numberOf(score),
  }
}

async function voiceSmokeFileMatch(path: string, pattern: string, sinceMs: number) {
  const match = await freshMatch(path, pattern, sinceMs)
  return match ? { path, mtimeMs: match.mtimeMs, size: match.size, excerpt: match.text.slice(-500) } : null
}

async function voiceSmokeTurnError(dataFolder: string, sinceMs: number) {
  const log = join(dataFolder, 'telemetry.jsonl')
  const lines = await readJsonLinesFile(log, { tailBytes: 262_144 }).catch(() => [])
  const failed = lines.findLast(
    ({ kind, ts, error }) => kind === 'turn_end' && (numberOf(ts) ?? -1) >= sinceMs && hasText(error),
  )
  if (!failed) return null
  const { error, backend, durationMs } = failed
  return {
    error: trimmedTextOf(error).slice(0, 300),
    backend: textOf(backend),
    durationMs: numberOf(durationMs),
  }
}

async function freshMatch(path: string, pattern: string, sinceMs: number) {
  try {
    const { mtimeMs, size } = await stat(path)
    if (mtimeMs < sinceMs) return
    const text = await readFile(path, 'utf8')
    if (new RegExp(pattern, 'i').test(text)) return { path, mtimeMs, size, text }
  } catch {
    // An unreadable file or an invalid pattern doesn't match.
  }
}
