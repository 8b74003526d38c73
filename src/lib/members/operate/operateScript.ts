/** The script that does one piece of a member's work, for everybody who starts it from the application. */
import { pathExistsAsync } from '../../base/files/fileProbes'
import type { AgentPathEnv } from '../../base/process/agentPathEnv'
import { nodeScriptLaunch } from '../../base/process/nodeScriptLaunch'
import type { ScriptLauncher } from '../../base/process/scriptLauncher'
import { spawnMemberWorker, type Worker } from '../loops/worker'

const NAME = 'member-operate'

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

    spawn(root: string, script: string, args: string[], longestSeconds: number): Worker {
      const { command, env } = nodeScriptLaunch(script, { nodeBin: process.execPath })
      const launch = {
        command,
        args: [script, ...args],
        env: { ...agentPathEnv(), NODE_NO_WARNINGS: '1', ...env },
      }
      return spawnMemberWorker(root, launch, { longestSeconds })
    },
  }
}
