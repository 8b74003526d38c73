import type { OperatorGoalProviderStats, OperatorGoalStats } from '../../../../types'
import { sum } from '../../../base/statistics'
import type { IsProjectFolder } from '../sameFolder'

export type Goal = OperatorGoalProviderStats['recent'][number]

/** The goals of one engine, or why they couldn't be read. */
export interface ProviderGoals {
  goals: Goal[]
  /** The lines from which the goals were taken, if the engine has such. */
  updates?: { cwd: string }[]
  error?: string
}

export const OBJECTIVE_LENGTH = 220
const RECENT_GOALS = 8

export async function providerStats(
  provider: OperatorGoalProviderStats['provider'],
  { goals, updates = [], error = '' }: ProviderGoals,
  isProjectFolder: IsProjectFolder,
): Promise<OperatorGoalProviderStats> {
  async function inProject<Item extends { cwd: string }>(items: Item[]) {
    const belongs = await Promise.all(items.map(({ cwd }) => isProjectFolder(cwd)))
    return items.filter((_, index) => belongs[index])
  }
  return {
    provider,
    ...countGoals(goals, updates.length),
    project: countGoals(await inProject(goals), (await inProject(updates)).length),
    recent: goals.toSorted((one, other) => other.updatedAt - one.updatedAt).slice(0, RECENT_GOALS),
    error,
  }
}

export const addCounts = (one: OperatorGoalStats, other: OperatorGoalStats): OperatorGoalStats => ({
  total: one.total + other.total,
  complete: one.complete + other.complete,
  active: one.active + other.active,
  paused: one.paused + other.paused,
  open: one.open + other.open,
  tokensUsed: one.tokensUsed + other.tokensUsed,
  updates: one.updates + other.updates,
})

function countGoals(goals: Goal[], updates: number): OperatorGoalStats {
  const buckets = { complete: 0, active: 0, paused: 0, open: 0 }
  for (const goal of goals) buckets[bucketOf(goal.status.toLowerCase())]++
  return { total: goals.length, ...buckets, tokensUsed: sum(goals.map(goal => goal.tokensUsed)), updates }
}

function bucketOf(status: string) {
  if (status === 'complete' || status === 'met') return 'complete'
  return status === 'paused' || status === 'active' ? status : 'open'
}
