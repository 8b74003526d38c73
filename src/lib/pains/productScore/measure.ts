/** Measures a checkout's product score. Costs nothing, as it uses no engine and no network. */
import { existsSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { ifMissing } from '../../base/errors'
import { recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { readJsonLinesFile, writeJsonAtomic } from '../../projects/ownFiles'
import { reviewDesign } from './designReview/reviewDesign'
import { readMainChecks } from './mainChecks'
import { runNode } from './runNode'
import {
  addTelemetry,
  buildLines,
  pickTarget,
  type ScoreLine,
  type ScoreTarget,
  telemetryAccumulator,
} from './scoreLines'

export interface MeasureRequest {
  /** The source to check and scan. */
  root: string
  /** The folder with the known failures, the history and the score file. */
  baselineRoot?: string
  telemetryPath: string
  /** The checks' environment. */
  env: NodeJS.ProcessEnv
  now?: number
  write?: boolean
}

export interface ProductScore {
  lines: ScoreLine[]
  target: ScoreTarget | null
  redChecks: { known: string[]; stillRed: string[]; recordedAt: string | null }
}

export const scoreHistoryPath = (root: string): string =>
  join(root, '.nuvro/state/product-score-history.jsonl')

export const readScoreHistory = (root: string) => readJsonLinesFile(scoreHistoryPath(root))

export async function measureProductScore(request: MeasureRequest): Promise<ProductScore> {
  const { root, baselineRoot = root, telemetryPath, env, now = Date.now(), write = true } = request
  const telemetry = await countTelemetry(telemetryPath, now)
  const baseline = await readMainChecks(baselineRoot)
  const known = (baseline?.checks ?? [])
    .filter(({ test, ok }) => !ok && existsSync(resolve(root, test)))
    .map(({ test }) => test)
  const stillRed = await failingAmong(known, root, env)
  const lines = buildLines({
    redChecks: baseline && stillRed.length,
    checkSamples: known.length,
    ...(await countExplanations(root)),
    telemetry,
    measuredAt: new Date(now).toISOString(),
  })
  const score = {
    lines,
    target: pickTarget(lines, await readScoreHistory(baselineRoot)),
    redChecks: { known, stillRed, recordedAt: textOf(baseline?.measuredAt) || null },
  }
  if (write) await writeJsonAtomic(join(baselineRoot, '.nuvro/state/product-score.json'), score)
  return score
}

async function countTelemetry(file: string, now: number) {
  const counts = telemetryAccumulator()
  const log = await open(file).catch(ifMissing)
  for await (const line of log?.readLines() ?? []) addTelemetry(counts, recordOf(jsonOf(line)), now)
  return counts
}

/** One at a time, as checks in the same checkout disturb each other. */
async function failingAmong(checks: string[], cwd: string, env: NodeJS.ProcessEnv): Promise<string[]> {
  const failing = []
  for (const check of checks) {
    const run = { cwd, env, timeoutMs: 120_000, maxOutput: 32 * 2 ** 20 }
    if ((await runNode([resolve(cwd, check)], run)).status !== 0) failing.push(check)
  }
  return failing
}

/** If the scan read nothing or timed out, the line counts as unmeasured, never as clean. */
async function countExplanations(cwd: string) {
  const review = await reviewDesign({ cwd, signal: AbortSignal.timeout(30_000) }).catch(() => null)
  if (!review?.filesScanned) return {}
  const explanations = review.findings.filter(({ rule }) => rule === 'show-dont-explain')
  return { designWarnings: explanations.length, designSamples: review.filesScanned }
}
