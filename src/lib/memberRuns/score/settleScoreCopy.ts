/** A kept change lives on the member's remote branch and a rejected one is undone. Only a failed push leaves a copy. */
import type { Git } from '../../base/process/git'
import { inTurn } from '../worktree/ownership'
import type { ScoreDecision } from './scoreStep'

export interface SettleRequest {
  /** The shared checkout. */
  root: string
  member: string
  decision: ScoreDecision
  copy: { path: string; branch: string; created: boolean }
  /** The worktree's clean-up rule has dealt with the copy. */
  wasCleanupAttempted: boolean
}

export async function settleScoreCopy(git: Git, request: SettleRequest): Promise<ScoreDecision> {
  const { copy, wasCleanupAttempted } = request
  const decision = { ...request.decision }
  if (decision.kept) decision.pushed = await commitAndPush(git, request)
  if (copy.created && !wasCleanupAttempted && (!decision.kept || decision.pushed))
    decision.copyRemoved = await removeCopy(git, request)
  return decision
}

/** A push after a failed commit would succeed without the change, which would then go with its copy. */
async function commitAndPush(git: Git, { member, decision, copy }: SettleRequest): Promise<boolean> {
  const succeeds = async (...args: string[]) => (await git.runGit(copy.path, args)).ok
  const message = `${member}: product score ${decision.outcome.targetId ?? ''} ${decision.status}`
  return (
    (await succeeds('add', '-A')) &&
    ((await succeeds('diff', '--cached', '--quiet')) || (await succeeds('commit', '-q', '-m', message))) &&
    succeeds('push', 'origin', `HEAD:refs/heads/${copy.branch}`)
  )
}

const removeCopy = (git: Git, { root, decision, copy }: SettleRequest): Promise<boolean> =>
  inTurn(git, root, async () => {
    const { ok } = await git.runGit(root, ['worktree', 'remove', '--force', copy.path], { timeoutMs: 60_000 })
    if (ok && !decision.kept) await git.runGit(root, ['branch', '-D', copy.branch], { timeoutMs: 30_000 })
    return ok
  }).catch(() => false)
