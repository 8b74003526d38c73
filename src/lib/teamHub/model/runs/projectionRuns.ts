import type { TaskProjection, TaskProjectionTask } from '../../../../types'
import { hasText, listOf } from '../../../base/json/fields'
import { isStoppedByPerson } from '../../../tasks/stoppedByPerson'
import { hashKey, normalizeGoalKey } from '../shared/text'
import { recordsIn } from '../tasks/taskFacts'
import type { TeamHubRunInput } from '../types'
import { runFromMissionProjection } from './missionRun'
import { runFromProjectionTask, taskVisibleInTeamHub } from './taskRun'

/** The missions, then the tasks that the hub shows, then the goals without such a task. */
export function runsFromTaskProjection(
  projection: TaskProjection | null,
  projectId: string,
  tasksById: ReadonlyMap<string, TaskProjectionTask>,
): TeamHubRunInput[] {
  const missionRuns = recordsIn(projection?.missions).map(mission =>
    runFromMissionProjection(mission, projectId),
  )
  const tasks = recordsIn(projection?.tasks).filter(taskVisibleInTeamHub)
  const taskRuns = tasks.map(task => runFromProjectionTask(task, projectId, tasksById))
  const carried = new Set([...new Set(taskRuns.map(run => run.goal))].map(normalizeGoalKey))
  const goalRuns = listOf(projection?.goals?.items)
    .filter(goal => hasText(goal) && !carried.has(normalizeGoalKey(goal)))
    .map((goal, index) => runFromGoalFile(goal, index, projectId))
  // Stopped tasks are left out only now: their goals mustn't begin anew.
  const goingOn = taskRuns.filter((_, at) => !isStoppedByPerson(tasks[at]!))
  return [...missionRuns, ...goingOn, ...goalRuns]
}

const runFromGoalFile = (goal: string, index: number, projectId: string): TeamHubRunInput => ({
  id: `goal-file:${index}:${hashKey(goal)}`,
  title: goal,
  projectId,
  goal,
  longTerm: true,
  loop: false,
  state: 'waiting',
  loopStage: 'plan',
  stateSource: 'goal_file',
})
