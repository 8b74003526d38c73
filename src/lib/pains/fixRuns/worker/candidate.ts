/** Checks every part of the fleet's claim that a candidate is ready, before anything is done with it. */
import { existsSync, realpathSync } from 'node:fs'
import { type Fields, recordOf, textOf } from '../../../base/json/fields'
import { gitIn } from '../commands'
import { isObjectId } from '../job'
import type { Attempt } from './attempt'
import type { FlightPlan } from './flight'

/** The reviewed commit, checked out in a worktree of the repository. */
export interface Candidate {
  commit: string
  tree: string
  worktree: string
}

export function acceptCandidate(
  { job, main, verifier }: Attempt,
  { build, review }: Pick<FlightPlan, 'build' | 'review'>,
  row: Fields,
): Candidate {
  const [verdict, check] = [recordOf(row.validator_result), recordOf(row.verifier_result)]
  const { head, proof_tree: tree, source_commit: commit, proof_ref: proofRef } = recordOf(row.change)
  const isSignedOff = verdict.passed && verdict.independent && verdict.worktree_unchanged
  const isByRoster =
    verdict.engine === review.engine && verdict.executor_engine === row.engine && row.engine === build.engine
  if (!isSignedOff || !isByRoster)
    throw new Error('The exact build lacks a matching independent review; no change was landed.')
  if (!check.passed || check.status !== 0 || check.command !== verifier.command)
    throw new Error('The candidate has no matching successful verifier.')
  const isOnBase = row.master_before === main.base && row.master_after === main.base
  if (!isObjectId(head) || !isObjectId(tree) || !isObjectId(commit) || !isOnBase)
    throw new Error('The verified candidate or main snapshot is incomplete or changed.')
  if (check.candidate_commit !== commit || check.candidate_tree !== tree)
    throw new Error('The frozen verifier identity does not match the reviewed source commit.')

  // The fleet has copied the candidate's files over the base here. Checking out the commit must not lose any of them.
  const worktree = textOf(row.worktree)
  if (!existsSync(worktree) || realpathSync(worktree) === realpathSync(job.projectPath))
    throw new Error('The reviewed fix needs its own landing worktree.')
  const git = gitIn(worktree)
  if (['', 'main', 'master'].includes(git('Inspect landing branch', 'branch', '--show-current')))
    throw new Error('The protected checkout cannot be used for candidate import.')
  if (git('Inspect imported baseline HEAD', 'rev-parse', 'HEAD') !== head)
    throw new Error('Imported candidate HEAD changed.')
  if (!proofRef || git('Inspect the retained original proof', 'rev-parse', `${proofRef}^{commit}`) !== commit)
    throw new Error('The imported proof does not name the exact reviewed source commit.')
  git('Freeze only the isolated imported tree', 'add', '-A')
  if (git('Inspect materialized candidate tree', 'write-tree') !== tree)
    throw new Error('The imported candidate drifted from the exact reviewed tree.')
  git('Restore the exact independently reviewed commit', 'reset', '--hard', commit)
  return { commit, tree, worktree }
}
