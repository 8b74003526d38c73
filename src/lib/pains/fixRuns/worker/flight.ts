/** Lets the fleet build, verify and review the fix once. */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Machine } from '../../../base/machine'
import { createRetainedReplayAdapter } from '../codex/replayAdapter'
import { DESKTOP_OWNER } from '../job'
import type { RetryEvidence } from '../retry/retryEvidence'
import { createNativeClaudeReviewer } from '../review/nativeClaudeReviewer'
import type { Attempt } from './attempt'
import { buildPrompt } from './buildPrompt'
import { type EnginePick, engineLabel, fileTask } from './toolCalls'
import { createVerification } from './verification'

export interface FlightPlan {
  build: EnginePick
  review: EnginePick
  evidence: RetryEvidence | null
  /** The built `scripts/native-codex-external`. */
  adapterPath: string
  machine: Machine
}

export async function fly(attempt: Attempt, plan: FlightPlan) {
  const { job, fleet, main, verifier } = attempt
  const { build, review, evidence, machine } = plan
  fleet.registerTrustedNativeRetryPatch(evidence?.patch ?? null)
  const replayed = armCodexAdapter(attempt, plan) ? evidence : null
  // Each attempt has its own task, by which the runtime gives each its own time limit.
  const taskId = fileTask(job, verifier.command)
  attempt.report({
    stage: 'building',
    taskId,
    buildEngine: engineLabel(build),
    reviewEngine: engineLabel(review),
    message: replayed
      ? `Trying a sealed replay of Codex's retained candidate ${replayed.commit}, then repeating trusted verification and independent review. Successful replay uses no new model call; conflicts or missing login return to Codex.`
      : 'Building an isolated fix with the selected engine.',
  })

  const priorReview = evidence?.feedback ?? ''
  const verify = createVerification(attempt, taskId, priorReview)
  const { engine: reviewEngine, ...reviewSettings } = review
  const result = await fleet.runDispatchFlight({
    root: job.projectPath,
    taskIds: [taskId],
    engine: build.engine,
    model: build.model,
    effort: build.effort,
    maxSeconds: build.max_seconds,
    prep: build.prep,
    validatorEngines: [reviewEngine],
    validatorModels: { [reviewEngine]: reviewSettings },
    checkoutBase: main.ref,
    prompt: buildPrompt(job, verifier, evidence),
    reviewOnly: true,
    yolo: false,
    verifierCommand: verifier.command,
    ...(reviewEngine === 'claude' && {
      validatorDispatcher: createNativeClaudeReviewer({
        sandbox: { fleet, machine },
        verify,
        verifierCommand: verifier.command,
        model: review.model,
        effort: review.effort,
        maxSeconds: review.max_seconds,
        target: main.ref,
        problem: job.problem,
        priorReview,
      }),
    }),
    receiptContext: {
      source: 'one_lap',
      runId: job.runId,
      sourceThreadId: job.sourceThreadId,
      build: { engine: build.engine, model: build.model },
      ...(replayed && { retainedReplay: replayed.provenance }),
    },
    actor: job.member || DESKTOP_OWNER,
    verifier: verify,
    log() {},
  })
  return { taskId, result }
}

/** True if the fleet got an adapter that may replay. */
function armCodexAdapter({ fleet, main }: Attempt, { adapterPath, evidence, build }: FlightPlan): boolean {
  const text = createRetainedReplayAdapter(readFileSync(adapterPath, 'utf8'), evidence, build, main.base)
  if (!text) {
    fleet.registerTrustedNativeCodexAdapter(adapterPath)
    return false
  }
  const folder = mkdtempSync(join(tmpdir(), 'native-retained-adapter-'))
  try {
    const file = join(folder, 'adapter.js')
    writeFileSync(file, text, { mode: 0o600, flag: 'wx' })
    fleet.registerTrustedNativeCodexAdapter(file)
    return true
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
