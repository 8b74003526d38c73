/** Works on one sidecar task of the team's loop. A pass starts it and doesn't wait for it. */
import { homedir } from 'node:os'
import { createExecutableSearch } from '../src/lib/base/process/findExecutable'
import { createEngineSearch } from '../src/lib/engines/findEngine'
import { runSidecarWorker } from '../src/lib/teamHub/loop/actions/sidecarWorker'
import { createScriptHost } from '../src/lib/teamHub/loop/scriptHost'
import { readHubArguments } from './lib/hubScript'
import { runScript } from './lib/runScript'

runScript({ strict: false }, async ({ args, appPath }) => {
  const { text } = readHubArguments(args)
  function required(option: string): string {
    const value = text(option)
    if (!value) throw new Error(`${option} is required.`)
    return value
  }

  const host = createScriptHost(appPath, process.env)
  const { findCodexBinaryAsync } = createEngineSearch({
    home: homedir(),
    env: host.env,
    appFolder: appPath,
    findExecutableOnPathAsync: createExecutableSearch(() => host.env),
  })
  const work = {
    projectPath: required('--project-root'),
    taskId: required('--task-id'),
    taskRef: required('--task-ref'),
    threadId: required('--thread-id'),
    codexBin: await findCodexBinaryAsync(),
    model: required('--codex-model'),
    timeoutMs: Number(required('--timeout-ms')),
    prompt: Buffer.from(required('--prompt-b64'), 'base64').toString(),
  }
  const result = await runSidecarWorker(work, host)
  console.log(JSON.stringify(result))
  return result.ok ? 0 : 1
})
