/** Carries out one action of a pass. Every failure is thrown. */
import type { Fields } from '../../../base/json/fields'
import { countedStart } from '../../../memberRuns/spend/countedStart'
import { stoppedAt } from '../../../members/loops/stopRequest'
import { asleepText } from '../../../members/runChat/runText'
import { missionFailure } from '../../../tasks/missions/missionFailure'
import { tickOwner } from '../runner/tickOwner'
import type { LoopAction, NextGoalAction, SidecarAction } from '../runner/types'
import type { ScriptHost } from '../scriptHost'
import { actionFailure } from './failures'
import { executeLoopTickTask } from './loopTickTask'
import { createNuvroCalls, DEFAULT_OWNER, idArgument, type NuvroCalls } from './nuvroCalls'
import { launchSidecarWorker } from './sidecarLaunch'

export interface ActionPlace {
  projectPath: string
  host: ScriptHost
  /** The end of the pass's time. */
  deadline: number
  /** As the pass has read them. */
  tasks: Fields[]
}

export function executeAction(
  action: LoopAction,
  place: ActionPlace,
): Promise<Fields & { executed: boolean }> {
  const nuvro = createNuvroCalls(place.projectPath, place.host, place.tasks)
  if (action.kind === 'supervisor_sidecar') return executeSidecar(action, nuvro, place)
  if (action.kind === 'commander_supervisor_next_goal') return executeNextGoal(action, nuvro)
  if (action.missionId)
    return executeMissionTick(action.missionId, tickOwner(action, place.projectPath), nuvro, place)
  return executeLoopTickTask(action, nuvro, place.projectPath)
}

async function executeSidecar(action: SidecarAction, nuvro: NuvroCalls, { projectPath, host }: ActionPlace) {
  const { title, parentTaskRef, guardrailLine, existingTaskId, existingTaskRef } = action
  if (existingTaskId) {
    const reused = `Team Hub heartbeat reused this Loop Supervisor sidecar for ${parentTaskRef}.`
    await nuvro.noteOnce(existingTaskId, reused, guardrailLine)
    const workerLaunch = { mode: 'reused_existing_no_launch' }
    return { executed: false, taskId: existingTaskId, taskRef: existingTaskRef, workerLaunch }
  }
  const note = [
    `Loop Supervisor sidecar for ${parentTaskRef}.`,
    `Parent task: ${action.parentTaskTitle}.`,
    `Supervisor decision: ${action.supervisorDecision}.`,
    `Sidecar while waiting: ${action.sidecar}`,
    guardrailLine,
  ].join('\n')
  const options = ['--to', DEFAULT_OWNER, '--via', 'local', '--tag', 'mission', '--note', note]
  const task = await nuvro.createTask('sidecar', 'delegate', title, ...options)
  await nuvro.claim(task.taskId)
  return { executed: true, ...task, workerLaunch: await launchSidecarWorker(action, task, projectPath, host) }
}

async function executeNextGoal(action: NextGoalAction, nuvro: NuvroCalls) {
  const { title, parentTaskRef, guardrailLine, existingTaskId, existingTaskRef } = action
  if (existingTaskId) {
    const reused = `Team Hub heartbeat reused this Commander supervisor next-goal boundary for ${parentTaskRef}.`
    await nuvro.noteOnce(existingTaskId, reused, guardrailLine)
    return { executed: false, taskId: existingTaskId, taskRef: existingTaskRef }
  }
  const task = await nuvro.createTask('next-goal', 'new', title, '--tag', 'mission')
  await nuvro.note(
    task.taskId,
    `Commander supervisor next-goal boundary after ${parentTaskRef}.`,
    `Proof: ${action.proof}`,
    `Project state: ${action.projectStatePath}`,
    guardrailLine,
  )
  await nuvro.claim(task.taskId)
  return { executed: true, ...task }
}

async function executeMissionTick(
  missionId: string,
  owner: string | undefined,
  nuvro: NuvroCalls,
  { projectPath, deadline }: ActionPlace,
) {
  // Whoever was put to sleep begins nothing until the person wakes them.
  if (owner && stoppedAt(projectPath, owner) !== undefined)
    throw actionFailure(asleepText(owner), { code: 'owner_asleep' })
  // A mission always gets time to settle, even at the end of a pass.
  const timeoutMs = Math.min(Math.max(deadline - Date.now(), 20_000), 75_000)
  const wall = String(Math.min(Math.floor(timeoutMs / 1000), 60))
  const limits = ['--max-ticks', '1', '--max-wall', wall]
  const words = ['mission', 'run', idArgument(missionId), ...limits, '--complete-on-pass', '--json']
  const run = () => nuvro.runNuvro(words, timeoutMs)
  const missionResult = await (owner ? countedStart(projectPath, owner, run) : run())
  const failure = missionFailure(missionResult)
  if (failure)
    throw actionFailure(`Mission tick failed: ${failure}`, { code: 'mission_tick_failed', missionResult })
  return { executed: true, missionResult }
}
