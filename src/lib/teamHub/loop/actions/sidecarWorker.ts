/**
 * Works on one sidecar task: Codex looks at the project without changing it, and its answer goes to review. After a failure
 * the task ends, too: left claimed, it would take a place in every later pass.
 */
import { messageOf } from '../../../base/errors'
import { sandboxedCodexWords } from '../../../memberRuns/isolation/codexRun'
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
  const codex = { model, sandbox: 'read-only', cwd: projectPath, skipsGitCheck: true } as const
  const words = sandboxedCodexWords(host, codexBin, codex)
  const run = await countedStart(projectPath, DEFAULT_OWNER, () =>
    host.run(words, { cwd: projectPath, timeoutMs, input: prompt, isTied: true }),
  ).catch(error => ({ ok: false, stdout: '', stderr: '', error: messageOf(error) }))
  const answer = truncateOutput(run.stdout.trim())
  const ok = run.ok && answer !== ''
  const error = ok ? null : run.error || run.stderr.trim().slice(-1000) || 'Codex gave no answer.'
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
