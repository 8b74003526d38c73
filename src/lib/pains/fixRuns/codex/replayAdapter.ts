/**
 * The permission to replay is part of the adapter's text, which the worker passes to the fleet. No file or environment
 * of a candidate can grant it. The adapter must never import this file, or it would contain the marker twice.
 */
import { createHash } from 'node:crypto'
import { isModelId, isObjectId, isRunId } from '../job'
import type { RetryEvidence } from '../retry/retryEvidence'
import { REPLAY_CAP, type ReplayRecord } from './replay'

const MARKER = 'NUVRO_TRUSTED_REPLAY='

/** Null unless the evidence is a clean candidate of the same model that failed only because main had changed. */
export function createRetainedReplayAdapter(
  adapterText: string,
  evidence: RetryEvidence | null,
  build: { engine: string; model: string },
  base: string,
): string | null {
  if (!evidence?.provenance || evidence.stage !== 'master_changed') return null
  const { runId, patch, feedback, checkpointed } = evidence
  const { engine, model, commit, tree, success } = evidence.provenance
  const bytes = Buffer.byteLength(patch)
  const isSameBuilder = success && engine === 'codex' && build.engine === engine && build.model === model
  const isWellFormed = [commit, tree, base].every(isObjectId) && isRunId(runId) && isModelId(model)
  const isPatch = commit === evidence.commit && bytes > 0 && bytes <= REPLAY_CAP && !patch.includes('\0')
  if (feedback || checkpointed || !isSameBuilder || !isWellFormed || !isPatch) return null

  const [before, after, ...more] = adapterText.split(MARKER)
  if (after === undefined || more.length > 0) throw new Error('Missing unique trusted replay adapter marker')
  const sha256 = createHash('sha256').update(patch).digest('hex')
  const record: ReplayRecord = { base, sha256, bytes, runId, engine, model, commit, tree }
  // This encoding is valid inside any quotes.
  return before + MARKER + Buffer.from(JSON.stringify(record)).toString('base64url') + after
}
