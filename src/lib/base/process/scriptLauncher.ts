import { join } from 'node:path'
import type { AgentPathEnv } from './agentPathEnv'
import { nodeScriptLaunch } from './nodeScriptLaunch'
import type { ProcessCaptureOptions, RunProcessCapture } from './runProcessCapture'

export interface ScriptLauncherNeeds {
  appPath: string
  agentPathEnv: AgentPathEnv
  runProcessCapture: RunProcessCapture
}

export type ScriptLauncher = ReturnType<typeof createScriptLauncher>

export const scriptPathIn = (appPath: string, name: string) => join(appPath, 'dist/scripts', `${name}.js`)

/** Starts the application's own scripts by their name: `prune-receipts` for `scripts/prune-receipts.ts`. */
export function createScriptLauncher({ appPath, agentPathEnv, runProcessCapture }: ScriptLauncherNeeds) {
  const { scriptPath, scriptCommand } = createScriptCommand(appPath, agentPathEnv)

  function captureScript(name: string, args: string[], options: ProcessCaptureOptions = {}) {
    const launch = scriptCommand(name, args, options.env)
    return runProcessCapture(launch.command, launch.args, { ...options, env: launch.env })
  }

  return { scriptPath, scriptCommand, captureScript }
}

export function createScriptCommand(appPath: string, agentPathEnv: AgentPathEnv) {
  const scriptPath = (name: string) => scriptPathIn(appPath, name)

  /** To start the script in another way: to follow its output, or from a launch agent. */
  function scriptCommand(name: string, args: string[], env = agentPathEnv()) {
    const path = scriptPath(name)
    // Compiled packages fit the runtime that the application itself runs on.
    const launch = nodeScriptLaunch(path, { nodeBin: process.execPath })
    return { command: launch.command, args: [path, ...args], env: { ...env, ...launch.env } }
  }

  return { scriptPath, scriptCommand }
}
