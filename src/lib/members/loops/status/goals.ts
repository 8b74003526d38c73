/** A member's goals and the experiments under them, as `goals.json` has them. */
import { join } from 'node:path'
import { type Fields, listOf, recordOf, textOf } from '../../../base/json/fields'
import { readProjectJson } from '../../../projects/projectJson'
import { memberFolder } from '../../memberFiles'

export async function readMemberGoals(root: string, slug: string): Promise<Fields[]> {
  const file = await readProjectJson(root, join(memberFolder(root, slug), 'goals.json'))
  return listOf(recordOf(file).goals).map(recordOf)
}

export const activeGoalTitleFromGoals = (goals: Fields[]): string | null =>
  textOf((goals.find(({ status }) => status === 'active') ?? goals[0])?.title) || null

/** The newest open experiment in the goals, else the wake's, unless the goals have it: they are newer. */
export function resolveMemberOpenExperiment(goals: Fields[], wake: Fields): Fields | null {
  const experiments = goals.flatMap(goal => listOf(goal.experiments).map(recordOf))
  const createdAt = (experiment: Fields) => textOf(experiment.created_at)
  const open = experiments.filter(isOpen)
  if (open.length > 0) return open.reduce((one, other) => (createdAt(other) > createdAt(one) ? other : one))
  const current = recordOf(wake.current_experiment)
  const isKnown = experiments.some(({ id }) => id === current.id)
  return current.id && !isKnown && isOpen(current) ? current : null
}

export const statusOf = (record: unknown): string => textOf(recordOf(record).status).toLowerCase()

const isOpen = (experiment: Fields) => ['blocked', 'proposed', 'running'].includes(statusOf(experiment))
