/** The worktree in which a tick's engine works. */
import { type Cleanup, cleanupMemberOperateWorktree } from '../worktree/cleanUpWorktree'
import { type Inspection, inspectMemberOperateWorktree } from '../worktree/inspectWorktree'
import {
  type IsolatedWorktree,
  type Isolation,
  prepareMemberOperateWorktree,
} from '../worktree/prepareWorktree'
import type { TickPlan } from './plan'
import { type Tick, tellPhase } from './tick'

export async function isolate(tick: Tick, { previous, score }: TickPlan): Promise<Isolation> {
  const { git, root, member } = tick
  const request = { root, member, previous: previous.execution_worktree, fresh: score !== null }
  const worktree = await tick.finishFirst(prepareMemberOperateWorktree(git, request))
  if (worktree.ok)
    tellPhase(
      tick,
      worktree.reused ? 'Resuming the saved isolated checkout.' : 'Set up an isolated checkout for this run.',
    )
  return worktree
}

export const inspectWorktree = async ({ git }: Tick, { worktree }: TickPlan): Promise<Inspection | null> =>
  worktree && inspectMemberOperateWorktree(git, placeOf(worktree))

/** Removes it when this tick created it and nothing was produced there. */
export async function releaseWorktree(tick: Tick, { worktree, score }: TickPlan): Promise<Cleanup | null> {
  const { git, root, member } = tick
  if (!worktree?.created) return null
  const request = { root, member, ...placeOf(worktree), isThrowAway: score !== null }
  return tick.finishFirst(cleanupMemberOperateWorktree(git, request))
}

const placeOf = ({ path, branch, base_head }: IsolatedWorktree) => ({
  worktreePath: path,
  branch,
  baseHead: base_head,
})
