/** Reads the preflight receipts: how fresh the newest is, whether master is stable, whether everything is merged. */
import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { BATCH_PRS, PREFLIGHT_VALID_FOR_SECONDS } from '../batch'
import { summarize, text, texts, values } from './summaryFields'

export type CompanyShapePreflightFreshness = ReturnType<typeof summarizePreflightFreshness>
export type CompanyShapeBackendMasterChurn = ReturnType<typeof buildBackendMasterChurn>
export type CompanyShapePostMergeState = ReturnType<typeof buildPostMergeState>

export const MERGED_PR = values('number', 'title', 'url', 'headSha', 'mergeSha', 'mergedAt')

const MISSING_AFTER_MERGE = [
  'deploy receipt is missing',
  'live canary receipts are missing',
  'decision-trace receipts are missing',
  'feedback closure approval and mutation receipts are missing',
  'customer proof report and send receipts are missing',
]

/** A receipt's remaining lifetime; none if its date is invalid. */
export function lifetimeOf(generatedAt: unknown, validForSeconds: number, now: number) {
  const generated = Date.parse(textOf(generatedAt))
  const expiry = new Date(generated + validForSeconds * 1000)
  const remainingSeconds = Math.max(0, Math.ceil((expiry.getTime() - now) / 1000)) || 0
  return {
    ageSeconds: Number.isNaN(generated) ? null : Math.max(0, Math.floor((now - generated) / 1000)),
    validForSeconds,
    remainingSeconds,
    // Null for an invalid date.
    expiresAt: expiry.toJSON() as string | null,
    isFresh: remainingSeconds > 0,
  }
}

export function summarizePreflightFreshness(preflight: Fields | null, now = Date.now()) {
  const lifetime = lifetimeOf(preflight?.generatedAt, PREFLIGHT_VALID_FOR_SECONDS, now)
  const status = !preflight ? 'missing' : lifetime.isFresh ? 'fresh' : 'expired'
  return { status, generatedAt: text(preflight?.generatedAt), ...lifetime }
}

/** Expects the newest first. Preflights without a commit neither count nor interrupt a series. */
export function buildBackendMasterChurn(preflights: Fields[]) {
  const receipts = preflights
    .map(preflight => summarize(texts('generatedAt', 'receiptPath', 'backendMasterSha'), preflight))
    .filter(({ backendMasterSha }) => backendMasterSha)
  const shas = receipts.map(({ backendMasterSha }) => backendMasterSha)
  const distinctMasterShas = [...new Set(shas)]
  const run = distinctMasterShas.length > 1 ? shas.findIndex(sha => sha !== shas[0]) : shas.length
  return {
    status: ['unknown', 'stable'][distinctMasterShas.length] ?? 'moving',
    receiptCount: receipts.length,
    distinctMasterShas,
    latestBackendMasterSha: shas[0] ?? null,
    latestConsecutiveReceiptCount: run,
    latestRepeatedAcrossPreflights: run >= 2,
    integrationRefreshCooldown: run === 1,
    receipts,
  }
}

export function buildPostMergeState(preflight: Fields | null) {
  const prs = listOf(preflight?.prs).map(recordOf)
  const merged = prs.filter(({ state }) => state === 'MERGED')
  const allPrsMerged =
    preflight?.batchState === 'all-prs-merged' ||
    (prs.length >= BATCH_PRS.length && merged.length === prs.length)
  const mergedPrs: unknown[] = Array.isArray(preflight?.mergedPrs) ? preflight.mergedPrs : merged
  return {
    status: allPrsMerged ? 'all-prs-merged-needs-production-proof' : 'not-post-merge',
    allPrsMerged,
    batchState: text(preflight?.batchState),
    postMergeProofRequired: Boolean(preflight?.postMergeProofRequired) || allPrsMerged,
    latestPreflightReceipt: text(preflight?.receiptPath),
    backendMasterSha: text(preflight?.backendMasterSha),
    mergedPrs: mergedPrs.map(pr => summarize(MERGED_PR, pr)),
    blockers: allPrsMerged ? [...MISSING_AFTER_MERGE] : [],
  }
}

/** True if the only problem is that GitHub hasn't computed yet whether the pull requests can be merged. */
export function onlyUnknownMergeabilityBlockers(preflight: Fields | null): boolean {
  const blockers = listOf(preflight?.blockers)
  const isUnknown = (blocker: unknown) => /PR #\d+ (mergeable|merge state) is UNKNOWN/i.test(textOf(blocker))
  return blockers.length > 0 && blockers.every(isUnknown)
}
