/** The script that does one piece of a member's work, for everybody who starts it from the application. */
import { pathExistsAsync } from '../../base/files/fileProbes'
import type { AgentPathEnv } from '../../base/process/agentPathEnv'
import { nodeScriptLaunch } from '../../base/process/nodeScriptLaunch'
import type { ScriptLauncher } from '../../base/process/scriptLauncher'
import { spawnMemberWorker, type Worker } from '../loops/worker'

const NAME = 'member-operate'

/** What a run may take beside its engine's time: it prepares a checkout, and writes down how it went. */
export const AROUND_ENGINE_SECONDS = 600

export interface OperateScriptNeeds {
  scriptPath: ScriptLauncher['scriptPath']
  agentPathEnv: AgentPathEnv
}

export type OperateScript = ReturnType<typeof createOperateScript>

export function createOperateScript({ scriptPath, agentPathEnv }: OperateScriptNeeds) {
  return {
    /** Null when the application was installed without it. */
    async find(): Promise<string | null> {
      const path = scriptPath(NAME)
      return (await pathExistsAsync(path)) ? path : null
    },

    /** The script keeps its own limit. One that hangs is told to end after `longestSeconds`. */
    spawn(root: string, script: string, args: string[], longestSeconds: number): Worker {
      const { command, env } = nodeScriptLaunch(script, { nodeBin: process.execPath })
      const worker = spawnMemberWorker(root, {
        command,
        args: [script, ...args],
        env: { ...agentPathEnv(), NODE_NO_WARNINGS: '1', ...env },
      })
      const overdue = setTimeout(() => worker.kill('SIGTERM'), longestSeconds * 1000).unref()
      worker.once('close', () => clearTimeout(overdue))
      return worker
    },
  }
}
