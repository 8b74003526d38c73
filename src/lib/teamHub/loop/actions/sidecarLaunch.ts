/** Starts the worker of a sidecar task, which goes on after the pass has ended. */
import { basename } from 'node:path'
import type { SidecarAction } from '../runner/types'
import type { ScriptHost } from '../scriptHost'

export const SIDECAR_WORKER = 'dozadur-irerod-task-worker'

export async function launchSidecarWorker(
  action: SidecarAction,
  { taskId, taskRef }: { taskId: string; taskRef: string },
  projectPath: string,
  { env, detach, scriptWords }: ScriptHost,
) {
  const threadId = sidecarThreadId(projectPath, taskId)
  if (env.TEAM_HUB_LOOP_FAKE_SIDECAR_WORKER === '1') return { mode: 'fake', threadId }
  const words = scriptWords(SIDECAR_WORKER, [
    ...['--project-root', projectPath, '--task-id', taskId, '--task-ref', taskRef, '--thread-id', threadId],
    ...['--codex-model', env.TEAM_HUB_LOOP_CODEX_MODEL || 'gpt-5.5'],
    ...['--timeout-ms', String(Number(env.TEAM_HUB_LOOP_CODEX_TIMEOUT_MS) || 180_000)],
    ...['--prompt-b64', Buffer.from(sidecarPrompt(action)).toString('base64')],
  ])
  return { mode: 'launched', pid: await detach(words, { cwd: projectPath }), threadId }
}

const sidecarThreadId = (projectPath: string, taskId: string) =>
  `task_${safeId(basename(projectPath))}_${safeId(taskId)}`

const safeId = (value: string) => value.replace(/[^\w-]/g, '_').slice(0, 80) || 'task'

const sidecarPrompt = ({ parentTaskRef, parentTaskTitle, supervisorDecision, sidecar }: SidecarAction) =>
  [
    `Loop Supervisor sidecar lane for ${parentTaskRef}.`,
    `Parent: ${parentTaskTitle}.`,
    `Supervisor decision: ${supervisorDecision}.`,
    `Sidecar: ${sidecar}`,
    '',
    'The human gate stays intact.',
    'Allowed: proof review, receipt validation, stale-state checks, mission-state cleanup, and next-lane planning.',
    'Forbidden: do not assume the human answer, mutate the blocked surface, execute external actions, or replace the blocked goal.',
    'Return exact proof and one next decision using one of: next | wait | ask | stop.',
  ].join('\n')
