/** The script that does one piece of a member's work, for everybody who starts it from the application. */
import { join } from 'node:path'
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
    /** The application's own, else the project's; null without either. */
    async find(root: string): Promise<string | null> {
      for (const path of [scriptPath(NAME), join(root, 'scripts', NAME)])
        if (await pathExistsAsync(path)) return path
      return null
    },

    spawn(root: string, script: string, args: string[]): Worker {
      const { command, env } = nodeScriptLaunch(script, { nodeBin: process.execPath })
      return spawnMemberWorker(root, {
        command,
        args: [script, ...args],
        env: { ...agentPathEnv(), NODE_NO_WARNINGS: '1', ...env },
      })
    },
  }
}
