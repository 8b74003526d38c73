/** Whether the backend's master is stable long enough to collect proof for it. */
import { setTimeout as pause } from 'node:timers/promises'
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { present } from '../packet/wording'
import { receiptFilesNewestFirst, receiptPrefix } from '../receipts/discovery'
import { STABILITY_VALID_FOR_SECONDS } from '../receipts/stepSummaries'
import { text } from '../receipts/summaryFields'
import { readBackendMaster } from './backendMaster'
import { PROBE_GUARDRAILS } from './frame/guardrails'
import { loadReceiptFile, readFixture } from './frame/receiptFiles'
import { backendRootOf } from './frame/settings'
import { EXIT, type Step, type StepRun } from './frame/step'

type Evidence = Record<'samples' | 'recentPreflights' | 'skippedPreflightReceipts', Fields[]>

const RECENT_PREFLIGHTS = 5

export const stabilityStep: Step = {
  kind: 'stability',
  usage: [
    '[--samples 2] [--interval-ms 0] [--valid-for-sec 60] [--backend-root path]',
    'Read-only stability probe for the backend feedback PR batch. It samples',
    'backend master and compares the result with recent preflight receipts so',
    'agents know whether it is worth refreshing local integration proof.',
  ],
  valueOptions: ['--backend-root', '--fixture', '--out', '--samples', '--interval-ms', '--valid-for-sec'],

  async work(run) {
    const backendRoot = backendRootOf(run)
    const fixture = run.given.path('--fixture')
    const validForSeconds = run.given.count('--valid-for-sec', STABILITY_VALID_FOR_SECONDS)
    const evidence = fixture
      ? await loadFixture(fixture)
      : { samples: await liveSamples(run, backendRoot), ...(await recentPreflightReceipts(run.root)) }
    const analysis = analyze(evidence)
    return {
      exitStatus: analysis.readyToRefreshIntegration ? EXIT.ready : EXIT.held,
      receipt: ({ receiptPath, ...head }) => ({
        ...head,
        backendRoot,
        mode: fixture ? 'fixture' : 'live-read-only',
        receiptPath,
        validForSeconds,
        expiresAt: new Date(Date.parse(head.generatedAt) + validForSeconds * 1000).toISOString(),
        externalActionsAllowed: false,
        ...evidence,
        ...analysis,
        guardrails: PROBE_GUARDRAILS,
      }),
    }
  },
}

async function liveSamples(run: StepRun, backendRoot: string): Promise<Fields[]> {
  const samples: Fields[] = []
  for (let index = 1; index <= run.given.count('--samples', 2); index++) {
    if (index > 1) await pause(run.given.pauseMs('--interval-ms', 0))
    const { sha, record } = await readBackendMaster(run, backendRoot)
    const { command, status, ok, stderr } = record
    const sampledAt = new Date(run.now()).toISOString()
    samples.push({ index, sampledAt, backendMasterSha: sha, command, status, ok, stderr })
  }
  return samples
}

async function recentPreflightReceipts(root: string) {
  const recentPreflights: Fields[] = []
  const skippedPreflightReceipts: Fields[] = []
  const files = await receiptFilesNewestFirst(root, receiptPrefix('preflight'))
  // If a file has no time, it is unknown which is the newest.
  for (const { file } of files.every(({ time }) => time) ? files : []) {
    if (recentPreflights.length === RECENT_PREFLIGHTS) break
    const { receipt, declaredReceiptPath, error } = await loadReceiptFile(root, file)
    if (receipt && declaredReceiptPath === file)
      recentPreflights.push({
        generatedAt: text(receipt.generatedAt),
        receiptPath: file,
        declaredReceiptPath,
        backendMasterSha: text(receipt.backendMasterSha),
        preflightClean: Boolean(receipt.preflightClean),
      })
    else
      skippedPreflightReceipts.push({
        filePath: file,
        declaredReceiptPath,
        reason: error ? `preflight ${error}` : 'preflight receiptPath must match the loaded preflight file',
      })
  }
  return { recentPreflights, skippedPreflightReceipts }
}

async function loadFixture(path: string): Promise<Evidence> {
  const fixture = recordOf(await readFixture(path))
  const entries = (name: keyof Evidence) => listOf(fixture[name]).map(recordOf)
  return {
    samples: entries('samples'),
    recentPreflights: entries('recentPreflights'),
    skippedPreflightReceipts: entries('skippedPreflightReceipts'),
  }
}

function analyze({ samples, recentPreflights }: Evidence) {
  const shasOf = (entries: Fields[]) => present(...entries.map(({ backendMasterSha }) => backendMasterSha))
  const sampleShas = shasOf(samples)
  const distinctSampleShas = [...new Set(sampleShas)]
  const distinctRecentPreflightMasterShas = [...new Set(shasOf(recentPreflights))]
  const latestSampleSha = sampleShas.at(-1) ?? null
  const latestPreflightSha = distinctRecentPreflightMasterShas[0] ?? null
  const stableLiveSamples = distinctSampleShas.length === 1 && sampleShas.length === samples.length
  const matchesLatestPreflight = latestSampleSha !== null && latestSampleSha === latestPreflightSha
  const readyToRefreshIntegration = stableLiveSamples && matchesLatestPreflight
  return {
    status: readyToRefreshIntegration ? 'ready-to-refresh-integration' : 'wait-for-stability',
    readyToRefreshIntegration,
    stableLiveSamples,
    matchesLatestPreflight,
    latestSampleSha,
    latestPreflightSha,
    distinctSampleShas,
    distinctRecentPreflightMasterShas,
    recentChurnWarning: distinctRecentPreflightMasterShas.length > 1,
    blockers: present(
      !stableLiveSamples && 'backend master changed or could not be sampled consistently',
      !matchesLatestPreflight && 'latest live backend master does not match latest preflight receipt',
    ),
  }
}
