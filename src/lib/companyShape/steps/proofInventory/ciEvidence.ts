/** What the backend's CI proves, and which proof a person must add by hand. Pure. */
import { type Fields, listOf, recordsOf, textOf } from '../../../base/json/fields'
import { DOCUMENTS } from '../../batch'
import { stepCommand } from '../../commands'
import { present } from '../../packet/wording'
import { record, summarize, text, values } from '../../receipts/summaryFields'

export type BackendCi = ReturnType<typeof normalizeBackendCiEvidence>

const RUN = values(
  'workflowName',
  'displayTitle',
  'headSha',
  'status',
  'conclusion',
  'event',
  'createdAt',
  'updatedAt',
  'url',
)
const JOB = values('name', 'status', 'conclusion', 'startedAt', 'completedAt', 'url')

/** `found` comes from the code host, or from a fixture of the same shape. */
export function normalizeBackendCiEvidence(found: Fields, source: string) {
  const { repo, branch, unavailableReason } = found
  const [runs, workflows] = [recordsOf(found.runs), recordsOf(found.workflows)]
  const ciRun = record(found.latestCiRun) ?? findCiRun(runs)
  const witnessRun =
    record(found.latestCheckRun) ?? runs.find(run => /witness append-only/i.test(textOf(run.workflowName)))
  const jobs = recordsOf(ciRun?.jobs)
  const [deployGate, compile] = [jobs.find(isNamed(/deploy gate/i)), jobs.find(isNamed(/compile/i))]
  const deployWorkflows = workflows.filter(isNamed(/deploy|production|render|release/i))
  const billingBlocker = findBillingBlockerAnnotation(jobs)

  const [conclusion, gateConclusion] = [text(ciRun?.conclusion), text(deployGate?.conclusion)]
  const isGateSkipped = gateConclusion === 'skipped'
  const runId = (ciRun && idOf(ciRun)) ?? 'unknown'
  const [status = 'ci-unavailable'] = present(
    billingBlocker && 'manual-proof-required',
    unavailableReason && 'ci-unavailable',
    !ciRun && 'ci-missing',
    ciRun?.status && ciRun.status !== 'completed' && 'ci-running',
    conclusion === 'success' && (isGateSkipped ? 'deploy-gate-skipped' : 'ci-green'),
    conclusion && 'ci-failing',
  )
  const [manualProofReason] = present(
    billingBlocker && 'github-actions-unavailable',
    deployWorkflows.length === 0 && 'no-standalone-deploy-workflow',
    isGateSkipped && 'deploy-gate-skipped',
  )
  const latest = { latestCiRun: summarizeRun(ciRun), latestCheckRun: summarizeRun(witnessRun) }

  return {
    repo,
    branch,
    source,
    status,
    commands: listOf(found.commands),
    latestRuns: runs.map(summarizeRun),
    ...latest,
    compileJob: summarizeJob(compile),
    deployGateJob: summarizeJob(deployGate),
    billingBlocker,
    githubActions: {
      status: billingBlocker ? 'ci-blocked-billing' : status,
      required: false,
      billingBlocker,
      ...latest,
    },
    manualProofPath: manualProofReason ? manualProofPath(manualProofReason) : null,
    deployWorkflowCandidates: deployWorkflows,
    workflowsInspected: workflows.map(workflow => summarize(values('name', 'state', 'id'), workflow)),
    blockers: present(
      unavailableReason && `backend CI evidence unavailable: ${unavailableReason}`,
      !ciRun && !unavailableReason && `backend CI run is missing for ${repo} ${branch}`,
      conclusion &&
        conclusion !== 'success' &&
        !billingBlocker &&
        `backend CI is failing on ${branch} ${ciRun?.headSha || 'unknown-sha'}: run ${runId} concluded ${conclusion}`,
      isGateSkipped && !billingBlocker && `backend Deploy Gate job is skipped in latest CI run ${runId}`,
      gateConclusion &&
        gateConclusion !== 'success' &&
        !isGateSkipped &&
        `backend Deploy Gate job concluded ${gateConclusion} in latest CI run ${runId}`,
    ),
    warnings: present(
      billingBlocker &&
        `GitHub Actions unavailable, non-blocking with manual production proof: ${billingBlocker.message}`,
      billingBlocker &&
        isGateSkipped &&
        `GitHub Actions Deploy Gate skipped in run ${runId}; use manual deploy receipt instead`,
      deployWorkflows.length === 0 &&
        'no standalone production deploy workflow candidate was found; manual deploy receipt is the accepted proof path',
    ),
  }
}

/** The newest CI run, as `runs` come newest first. */
export const findCiRun = (runs: Fields[]) => runs.find(({ workflowName }) => workflowName === 'CI')

/** The id of a run or a job. */
export const idOf = ({ databaseId, id }: Fields): unknown => databaseId || id || null

const isNamed = (pattern: RegExp) => (each: Fields) => pattern.test(textOf(each.name))

const summarizeRun = (run?: Fields) => (run ? { databaseId: idOf(run), ...summarize(RUN, run) } : null)

const summarizeJob = (job?: Fields) =>
  job ? { databaseId: idOf(job), ...summarize(JOB, job), annotations: summarizeAnnotations(job) } : null

const summarizeAnnotations = (job: Fields) =>
  recordsOf(job.annotations)
    .map(each => ({
      path: text(each.path),
      level: text(each.annotation_level || each.level),
      message: textOf(each.message),
    }))
    .filter(({ message }) => message)

/** A job that didn't start because of an unpaid bill says nothing about the code. */
const findBillingBlockerAnnotation = (jobs: Fields[]) =>
  jobs
    .flatMap(job =>
      summarizeAnnotations(job).map(({ message, path }) => ({ job: text(job.name), message, path })),
    )
    .find(({ message }) => /payments have failed|spending limit|billing/i.test(message)) ?? null

const manualProofPath = (reason: string) => ({
  accepted: true,
  status: 'manual-proof-required',
  reason,
  source: `${DOCUMENTS.canaryRunbook}#manual-production-proof-path`,
  requiredReceipts: [
    'manual local verification receipt',
    'manual deploy receipt',
    'live canary or 24h recurrence receipt',
    'decision-trace receipt',
  ],
  nextCommand: stepCommand(
    'lane-execution-result',
    '--execution-plan <approved-plan> --merge-receipt <merge> --deploy-receipt <manual-deploy> --canary-receipt <canary-or-recurrence> --decision-trace-receipt <trace>',
  ),
})
