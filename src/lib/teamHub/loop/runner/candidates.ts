/** Everything that a pass could do now. */
import { type Fields, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { compactInlineText } from '../../../base/text/plainText'
import type { TeamHubLoopExecution } from '../../model/types'
import { COMMANDER_SUPERVISOR_FILE } from '../commanderSupervisor'
import {
  taskAwaitingHuman,
  taskMatchesRef,
  taskOpen,
  taskRefFrom,
  taskText,
  taskWithTitle,
} from './taskRules'
import type { ExistingTask, LoopTickAction, NextGoalAction, SidecarAction } from './types'

export const supervisorSidecarActions = (tasks: Fields[]): SidecarAction[] =>
  tasks.flatMap(task => sidecarFor(task, tasks) ?? [])

export const loopTickActions = (executions: TeamHubLoopExecution[]): LoopTickAction[] =>
  executions
    .filter(({ state }) => state === 'run_now')
    .map(({ id, goalLine, commandText, guardrailLine, nextCheckLine, runIds, ownerActorId }) => ({
      kind: 'loop_tick',
      executionId: id,
      title: `Loop tick: ${goalTitle(goalLine)}`,
      commandText,
      guardrailLine,
      nextCheckLine,
      runIds,
      missionId: idsOf('mission', runIds)[0] ?? null,
      ownerActorId,
      goalLine,
    }))

/** At most one. */
export function commanderSupervisorNextGoalActions(
  supervisor: Fields | null,
  tasks: Fields[],
): NextGoalAction[] {
  if (supervisor?.nextDecision !== 'next') return []
  const child = recordOf(supervisor.activeChild)
  const [taskRef, proof] = [textOf(child.taskRef), trimmedTextOf(child.proof)]
  if (!proof || !/\b(proof-ready|completed?|done)\b/i.test(textOf(child.state))) return []
  const proofTask = supervisorProofTask(tasks, taskRef, proof)
  const title = `Commander next goal after ${taskRef}`
  const existing = taskWithTitle(tasks, title)
  if (!proofTask || (existing && !taskOpen(existing))) return []
  return [
    {
      kind: 'commander_supervisor_next_goal',
      executionId: `commander-supervisor-next:${taskRef}:${supervisor.updatedAt || 'latest'}`,
      title,
      commandText: `choose the next finite goal after ${taskRef}`,
      guardrailLine:
        'proof boundary is closed; use task, mission, and supervisor truth before replacing the finite goal',
      nextCheckLine: existing
        ? `${taskRefFrom(existing)} already exists for this supervisor next-goal boundary`
        : 'create or choose one next finite goal from the Commander supervisor project-state packet',
      runIds: [`commander-supervisor:${taskRef}`],
      parentTaskRef: taskRef,
      parentTaskTitle: textOf(child.work) || taskRef,
      supervisorDecision: 'next',
      proof,
      projectStatePath: COMMANDER_SUPERVISOR_FILE,
      proofTaskRef: taskRefFrom(proofTask),
      ...existingTask(existing),
    },
  ]
}

/** The tasks or missions that run ids such as `task:42` name. */
export const idsOf = (kind: 'task' | 'mission', runIds: string[]): string[] =>
  runIds.filter(id => id.startsWith(`${kind}:`)).map(id => id.slice(kind.length + 1))

function sidecarFor(task: Fields, tasks: Fields[]): SidecarAction | null {
  if (!taskOpen(task) || /^Loop Supervisor sidecar\b/i.test(textOf(task.title))) return null
  const text = taskText(task)
  const decision = /Supervisor decision:\s*(ask|wait)\b/i.exec(text)?.[1]
  const sidecar = /Sidecar while waiting:\s*(.*)/i.exec(text)?.[1]?.trim()
  if (!decision || !sidecar) return null

  const parentTaskRef = taskRefFrom(task)
  const title = `Loop Supervisor sidecar for ${parentTaskRef || 'child task'}`
  const existing = taskWithTitle(tasks, title)
  // A task that waits for a person would take a place in every pass, only to get a note.
  if (existing && (!taskOpen(existing) || taskAwaitingHuman(existing))) return null
  return {
    kind: 'supervisor_sidecar',
    executionId: `supervisor-sidecar:${textOf(task.id)}`,
    title,
    commandText: `run safe Loop Supervisor sidecar for ${parentTaskRef}`,
    guardrailLine:
      'human gate remains intact; no blocked-surface mutation, external action, or goal replacement',
    nextCheckLine: existing
      ? `${taskRefFrom(existing)} already exists for this sidecar`
      : 'create one safe sidecar child task and start the Dozadur Irerod worker',
    runIds: [`task:${textOf(task.id)}`],
    parentTaskId: textOf(task.id),
    parentTaskRef,
    parentTaskTitle: textOf(task.title),
    supervisorDecision: decision.toLowerCase(),
    sidecar,
    ...existingTask(existing),
    existingOpen: true,
  }
}

/** The Commander's word isn't enough: the task itself must have the proof. */
const supervisorProofTask = (tasks: Fields[], taskRef: string, proof: string) =>
  tasks.find(task => {
    if (!taskMatchesRef(task, taskRef)) return false
    const text = taskText(task).toLowerCase()
    return text.includes(proof.toLowerCase()) && /\b(proof|ready|review|done|completed?)\b/.test(text)
  })

const existingTask = (task: Fields | undefined): ExistingTask => ({
  existingTaskId: textOf(task?.id) || null,
  existingTaskRef: task ? taskRefFrom(task) : null,
})

const goalTitle = (goalLine: string) => compactInlineText(goalLine.replace(/^Working toward:\s*/i, ''), 90)
