/** The script that does one piece of a member's work, for everybody who starts it from the application. */
import { pathExistsAsync } from '../../base/files/fileProbes'
import type { AgentPathEnv } from '../../base/process/agentPathEnv'
import { nodeScriptLaunch } from '../../base/process/nodeScriptLaunch'
import type { ScriptLauncher } from '../../base/process/scriptLauncher'
import type { WorkerLaunch } from '../loops/worker'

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

    launch(script: string, args: string[], longestSeconds: number): WorkerLaunch {
      const { command, env } = nodeScriptLaunch(script, { nodeBin: process.execPath })
      return {
        command,
        args: [script, ...args],
        env: { ...agentPathEnv(), NODE_NO_WARNINGS: '1', ...env },
        longestSeconds,
      }
    },
  }
}
