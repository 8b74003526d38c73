/** Files that attempts leave for later ones. They are only evidence: nothing is ever merged from them. */
import { lstatSync } from 'node:fs'
import { join } from 'node:path'
import { type Fields, recordOf } from '../../../base/json/fields'
import { mkdirSync, readFileSync, writeFileAtomicSync } from '../../../projects/ownFiles'
import { isObjectId, isRunId, type RunRecord } from '../job'

export const CHECKPOINT_SCHEMA = 'nuvro.native-candidate.v1'
/** The limit for a record, and for a patch. */
export const MAX_EVIDENCE_BYTES = 256 * 1024

export interface VerifiedCandidate {
  taskId: string
  base: string
  worktree: string
  command: string
  commit: string
  tree: string
  priorReview: string
}

export const receiptsFolderOf = (repository: string) => join(repository, 'nuvro', 'runs')

export const checkpointFileOf = (repository: string, runId: string) =>
  join(receiptsFolderOf(repository), `native-candidate-${runId}.json`)

export function recordNativeCandidateCheckpoint(job: RunRecord, candidate: VerifiedCandidate): void {
  const { runId, projectPath, sourceThreadId, member, target, problem } = job
  if (!isRunId(runId) || ![candidate.base, candidate.commit, candidate.tree].every(isObjectId))
    throw new Error('Invalid candidate checkpoint')
  const text = JSON.stringify({
    schema: CHECKPOINT_SCHEMA,
    ...{ runId, projectPath, sourceThreadId, member, target, problem },
    ...candidate,
    verified: true,
    approved: false,
    updatedAt: new Date().toISOString(),
  })
  if (Buffer.byteLength(text) > MAX_EVIDENCE_BYTES) throw new Error('Candidate checkpoint exceeds its bound')
  mkdirSync(receiptsFolderOf(projectPath), { recursive: true })
  writeFileAtomicSync(checkpointFileOf(projectPath, runId), text, { mode: 0o600, replaceLink: true })
}

/** Empty unless the file is a small regular file with JSON. */
export function readRecord(file: string): Fields {
  try {
    const found = lstatSync(file)
    return found.isFile() && found.size <= MAX_EVIDENCE_BYTES
      ? recordOf(JSON.parse(readFileSync(file, 'utf8')))
      : {}
  } catch {
    return {}
  }
}
