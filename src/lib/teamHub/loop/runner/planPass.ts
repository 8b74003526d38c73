/** Decides what a pass does. What is due is judged by the model that the hub's board shows. */
import { basename } from 'node:path'
import type { TaskProjection } from '../../../../types'
import { type Fields, listOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { buildTeamHubModel } from '../../model'
import { commanderSupervisorNextGoalActions, loopTickActions, supervisorSidecarActions } from './candidates'
import { mergeSupervisorNextGoalWithConcreteLanes } from './selection'
import type { LoopAction } from './types'

const MOST_SKIPPED = 10

export interface PassFacts {
  projectPath: string
  projection: Fields | null
  supervisor: Fields | null
  now: string
  /** The most actions. */
  limit: number
}

export function planPass({ projectPath, projection, supervisor, now, limit }: PassFacts) {
  const { loopExecutions } = buildTeamHubModel({
    projects: [{ id: 'project', name: basename(projectPath), path: projectPath }],
    taskProjection: projection as TaskProjection | null,
    now,
  })
  const tasks = listOf(projection?.tasks).filter(isRecord)
  const missions = listOf(projection?.missions).filter(isRecord)
  const sidecars = supervisorSidecarActions(tasks)
  const ticks = loopTickActions(loopExecutions)
  const nextGoals = commanderSupervisorNextGoalActions(supervisor, tasks)
  const selection = mergeSupervisorNextGoalWithConcreteLanes(ticks, nextGoals[0], { tasks, missions })
  const actions: LoopAction[] = [...sidecars, ...selection.actions].slice(0, limit)

  return {
    actions,
    counts: {
      runnableCount: ticks.length + sidecars.length + nextGoals.length,
      loopRunnableCount: ticks.length,
      supervisorSidecarCount: sidecars.length,
      commanderSupervisorNextGoalCount: nextGoals.length,
      commanderSupervisorConcreteSelectionCount: selection.concreteSelectionCount,
      selectedCount: actions.length,
    },
    candidateReport: selection.candidateReport,
    skipped: loopExecutions
      .filter(({ state }) => state !== 'run_now')
      .slice(0, MOST_SKIPPED)
      .map(({ id, state, label, nextCheckLine, guardrailLine }) => ({
        executionId: id,
        state,
        label,
        nextCheckLine,
        guardrailLine,
      })),
  }
}
