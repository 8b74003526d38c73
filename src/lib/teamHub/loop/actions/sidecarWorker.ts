/**
 * Works on one sidecar task: Codex looks at the project without changing it, and its answer goes to review. The task
 * ends either way, for one that stayed claimed would take a place in every later pass.
 */
import { messageOf } from '../../../base/errors'
import { countedStart } from '../../../memberRuns/spend/countedStart'
import { writeReceipt } from '../receipts'
import { type ScriptHost, truncateOutput } from '../scriptHost'
import { createNuvroCalls, DEFAULT_OWNER, idArgument } from './nuvroCalls'
import { SIDECAR_WORKER } from './sidecarLaunch'

export interface SidecarWork {
  projectPath: string
  taskId: string
  taskRef: string
  threadId: string
  codexBin: string
  model: string
  timeoutMs: number
  prompt: string
}

export async function runSidecarWorker(work: SidecarWork, host: ScriptHost) {
  const { projectPath, taskId, taskRef, threadId, codexBin, model, timeoutMs, prompt } = work
  const words = [
    'exec',
    '--sandbox',
    'read-only',
    '--ephemeral',
    '--model',
    model,
    '--skip-git-repo-check',
    '-',
  ]
  const run = await countedStart(projectPath, DEFAULT_OWNER, () =>
    host.run([codexBin, ...words], { cwd: projectPath, timeoutMs, input: prompt, isTied: true }),
  ).catch(error => ({ ok: false, stdout: '', stderr: '', error: messageOf(error) }))
  const answer = truncateOutput(run.stdout.trim())
  // On a Mac a pass runs in a sandbox, in which the system allows Codex none of its own. It answers without having looked.
  const blindness =
    run.stderr.includes('sandbox_apply: Operation not permitted') &&
    'macOS let Codex run no command inside of the loop, so it could not look at the project.'
  const ok = run.ok && answer !== '' && !blindness
  const error = ok
    ? null
    : blindness || run.error || run.stderr.trim().slice(-1000) || 'Codex gave no answer.'
  const result = { ok, taskId, taskRef, threadId, model, answer, error }
  const receiptPath = await writeReceipt(projectPath, SIDECAR_WORKER, result)

  const nuvro = createNuvroCalls(projectPath, host)
  const end = (verb: string, ...options: string[]) =>
    nuvro.runNuvroTask(verb, idArgument(taskId), ...options, '--as', DEFAULT_OWNER, '--json')
  if (ok) await end('finish', '--proof', `Sidecar receipt ${receiptPath}\n${answer}`)
  else {
    await nuvro.note(taskId, `The sidecar worker failed: ${error}`)
    await end('done', '--failed')
  }
  return { ...result, receiptPath }
}
