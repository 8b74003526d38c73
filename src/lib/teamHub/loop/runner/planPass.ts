/** Decides what a pass tries, and in which order. What is due is judged by the model that the hub's board shows. */
import { basename } from 'node:path'
import type { TaskProjection } from '../../../../types'
import { type Fields, listOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { buildTeamHubModel } from '../../model'
import { restedExecution } from '../../model/goals/loopExecutions'
import { commanderSupervisorNextGoalActions, loopTickActions, supervisorSidecarActions } from './candidates'
import { mergeSupervisorNextGoalWithConcreteLanes } from './selection'
import { longestWaitingFirst, type Turns } from './turns'
import type { LoopAction, LoopTickAction } from './types'

const MOST_SKIPPED = 10

export interface PassFacts {
  projectPath: string
  projection: Fields | null
  supervisor: Fields | null
  now: string
  turns: Turns
  /** Goals without a mission need a member who owns them. */
  hasOwner: (tick: LoopTickAction) => boolean
  /** In milliseconds since the epoch; null if it may run. */
  restingUntil: (goalLine: string) => number | null
}

export function planPass(facts: PassFacts) {
  const { projectPath, projection, supervisor, now, turns, hasOwner, restingUntil } = facts
  const { loopExecutions } = buildTeamHubModel({
    projects: [{ id: 'project', name: basename(projectPath), path: projectPath }],
    taskProjection: projection as TaskProjection | null,
    now,
  })
  const tasks = listOf(projection?.tasks).filter(isRecord)
  const missions = listOf(projection?.missions).filter(isRecord)
  const sidecars = supervisorSidecarActions(tasks)
  const executions = loopExecutions.map(execution =>
    restedExecution(execution, restingUntil(execution.goalLine)),
  )
  const due = loopTickActions(executions)
  const ticks = longestWaitingFirst(
    due.filter(tick => tick.missionId || hasOwner(tick)),
    turns,
  )
  const nextGoals = commanderSupervisorNextGoalActions(supervisor, tasks)
  const selection = mergeSupervisorNextGoalWithConcreteLanes(ticks, nextGoals[0], { tasks, missions }, turns)

  return {
    actions: longestWaitingFirst<LoopAction>([...sidecars, ...selection.actions], turns),
    resting: loopTickActions(loopExecutions).filter(({ goalLine }) => restingUntil(goalLine) !== null),
    withoutOwner: due.filter(tick => !ticks.includes(tick)),
    counts: {
      runnableCount: due.length + sidecars.length + nextGoals.length,
      loopRunnableCount: due.length,
      supervisorSidecarCount: sidecars.length,
      commanderSupervisorNextGoalCount: nextGoals.length,
      commanderSupervisorConcreteSelectionCount: selection.concreteSelectionCount,
    },
    candidateReport: selection.candidateReport,
    skipped: executions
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
