/** The person's word on an experiment that a member has proposed. The command-line tool records it. */
import type { Result } from '../../../types'
import { finiteNumber, trimmedTextOf } from '../../base/json/fields'
import { safeMemberExperimentId } from '../../memberRuns/memberRuns'
import type { RunNuvroMemberCommand } from '../memberCommand'

const USUAL_PROOF = {
  accept: 'Accepted from Team Hub — proof recorded for the factory floor.',
  discard: 'Passed from Team Hub — send another bounded move.',
}

export type Verdict = keyof typeof USUAL_PROOF

export interface Review {
  experimentId: unknown
  proof?: unknown
  /** Of an accepted one, from 1 to 5. */
  value?: unknown
}

export function createExperimentReview(runNuvroMemberCommand: RunNuvroMemberCommand) {
  return async function review(root: string, slug: string, verdict: Verdict, given: Review): Promise<Result> {
    const experiment = safeMemberExperimentId(given.experimentId)
    if (!experiment.ok) return experiment
    const value = Math.min(Math.max(finiteNumber(given.value) || 4, 1), 5)
    const answer = await runNuvroMemberCommand(root, [
      ...['review', slug, experiment.id, `--${verdict}`],
      ...['--proof', trimmedTextOf(given.proof) || USUAL_PROOF[verdict]],
      ...(verdict === 'accept' ? ['--value', String(value)] : []),
      '--json',
    ])
    return { ...answer, ok: answer.ok !== false }
  }
}
