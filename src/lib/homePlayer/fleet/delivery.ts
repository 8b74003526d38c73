/** A task is reported as done only when the project's files and the workspace's copy provably hold the draft. */
import type { LocalFleetTaskView } from '../../../types'
import { sha256 } from '../../base/sha256'
import { canonicalResultHash } from './canonicalHash'
import type { Attempt } from './drafting'
import { liveLease, matchingLease } from './lease'
import type { Publication } from './needs'
import type { Operation } from './operation'
import type { Completion, Delivery, DraftResult, SavedRun } from './recoveryRecord'
import { RESULT_FOLDER } from './resultFiles'
import { FleetFailure } from './views'

const NOT_FINISHED = 'The local draft did not finish. No completed draft is claimed.\n'

export function deliveryOf({ taskId, runId, title }: SavedRun, leaseId: string, attempt: Attempt): Delivery {
  const { instructions, startedAt, finishedAt, draft, errorCode } = attempt
  const text = errorCode ? undefined : draft?.text
  const content = text ?? NOT_FINISHED
  const name = `${RESULT_FOLDER}/task-${taskId}-${runId}`
  const artifactPath = `${name}.md`
  const transcript = JSON.stringify({
    taskId,
    runId,
    engine: 'home',
    startedAt,
    finishedAt,
    title,
    instructions,
    output: draft?.text ?? '',
    finishReason: draft?.finishReason ?? null,
    errorCode: errorCode ?? null,
  })
  const result: DraftResult = {
    summary: text?.trim().slice(0, 4000) ?? 'Local draft blocked before completion.',
    artifacts: [{ path: artifactPath, sha256: sha256(content), bytes: Buffer.byteLength(content) }],
    evidence: {
      engine: 'home',
      run_id: runId,
      started_at: startedAt,
      finished_at: finishedAt,
      transcript_sha256: sha256(transcript),
      ...(draft?.engineVersion && { engine_version: draft.engineVersion.slice(0, 64) }),
    },
    ...(!text && { blocked_reason: 'The local model did not finish a complete bounded draft.' }),
  }
  const completion: Completion = {
    lease_id: leaseId,
    idempotency_key: `draft:${runId}`,
    outcome: text ? 'done' : 'blocked',
    result_hash: canonicalResultHash(result),
    result,
  }
  return { artifactPath, transcriptPath: `${name}.json`, content, transcript, result, completion }
}

export const phaseAfter = ({ outcome }: Completion) => (outcome === 'done' ? 'review' : 'blocked')

/** Works from the saved bytes, so it can be repeated. Throws unless the completion was sent. */
export async function deliver(
  operation: Operation,
  isInWorkspace: (publication: Publication) => Promise<boolean>,
): Promise<LocalFleetTaskView> {
  const { needs, projectId, projectPath } = operation
  await operation.fresh()
  const { artifactPath, transcriptPath, content, transcript, result, completion } = operation.run
  if (!artifactPath || !transcriptPath || !content || !transcript || !result || !completion)
    throw new FleetFailure('local_proof_missing')
  const delivery = { artifactPath, transcriptPath, content, transcript, result, completion }
  await needs.writeLocal({ projectPath, relativePath: artifactPath, content })
  await needs.writeLocal({ projectPath, relativePath: transcriptPath, content: transcript })
  await verifySaved(operation, delivery)
  if (!(await isInWorkspace({ projectId, relativePath: artifactPath, content })))
    throw new FleetFailure('publish_unconfirmed')
  await operation.fresh()
  return complete(operation, delivery)
}

async function complete(operation: Operation, delivery: Delivery): Promise<LocalFleetTaskView> {
  liveLease(operation, operation.run.lease)
  await verifySaved(operation, delivery)
  const result = delivery.completion.outcome === 'done' ? withReadback(delivery) : delivery.result
  const completion = { ...delivery.completion, result, result_hash: canonicalResultHash(result) }
  await operation.saveRun({ result, completion, phase: 'pending_completion' })
  try {
    const lease = matchingLease(
      operation,
      await operation.callAboutRun('complete', completion),
      'invalid_response',
    )
    if (lease.state !== 'completed' || lease.result_hash !== completion.result_hash)
      throw new FleetFailure('invalid_response')
    await operation.saveRun({ lease, phase: phaseAfter(completion) })
    return operation.view()
  } catch (failure) {
    return operation.failed(failure, 'pending_completion')
  }
}

function withReadback({ result, artifactPath }: Delivery): DraftResult {
  const readback = result.artifacts.find(({ path }) => path === artifactPath)
  if (!readback) throw new FleetFailure('local_proof_missing')
  return { ...result, evidence: { ...result.evidence, draft_sha256: readback.sha256, readback } }
}

async function verifySaved(
  { needs, projectPath }: Operation,
  { result, transcriptPath }: Delivery,
): Promise<void> {
  const transcript = { path: transcriptPath, sha256: result.evidence.transcript_sha256, bytes: undefined }
  for (const { path, sha256: digest, bytes } of [...result.artifacts, transcript]) {
    const text = await needs.readLocal({ projectPath, relativePath: path })
    if (sha256(text) !== digest || (bytes !== undefined && Buffer.byteLength(text) !== bytes))
      throw new FleetFailure('local_proof_changed')
  }
}
