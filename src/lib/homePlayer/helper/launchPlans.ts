/** How the helper program is started. After the setup, it runs only on its own Python, with the model hub offline. */
import type { ChildProcessWithoutNullStreams } from 'node:child_process'
import { isAbsolute } from 'node:path'
import type { Tied } from '../../base/process/tiedChild'
import { environmentFiles, homeRuntimePaths } from '../setup/runtimeFolder'

/** The paths of an installed player, and its model. */
export interface Installation {
  runtimeDir: string
  scriptPath: string
  /** The pinned packages that the runtime is built from. */
  lockPath: string
  model: string
  revision: string
  env: NodeJS.ProcessEnv
}

export interface LaunchPlan {
  bin: string
  args: string[]
  env: NodeJS.ProcessEnv
}

/** Starts a plan with all three pipes. May throw, as `spawn` does. */
export type Launch = (plan: LaunchPlan) => Tied<ChildProcessWithoutNullStreams>

export type LaunchPlans = ReturnType<typeof launchPlansOf>

export const homePythonEnv = ({ PYTHONPATH, PYTHONHOME, ...env }: NodeJS.ProcessEnv): NodeJS.ProcessEnv => ({
  ...env,
  PYTHONNOUSERSITE: '1',
})

export const homeChatEnv = (env: NodeJS.ProcessEnv): NodeJS.ProcessEnv => ({
  ...homePythonEnv(env),
  HF_HUB_OFFLINE: '1',
  TRANSFORMERS_OFFLINE: '1',
  HF_HUB_DISABLE_TELEMETRY: '1',
})

export const launchPlansOf = (installation: Installation) => ({
  runtimeDir: installation.runtimeDir,
  scriptPath: installation.scriptPath,
  probe: probePlan(installation, false),
  serve: helperPlan(installation, 'serve'),
  chat: helperPlan(installation, 'chat'),
})

/** `venv` names an environment that is built but not yet in use. */
export function probePlan(
  installation: Installation,
  load: boolean,
  venv = homeRuntimePaths(installation.runtimeDir).venv,
): LaunchPlan {
  const { python, lockCopy } = environmentFiles(venv)
  const { args, env } = helperPlan(installation, 'probe')
  return { bin: python, args: [...args, ...(load ? ['--load'] : []), '--lock', lockCopy], env }
}

/** The only run with access to the network. */
export const downloadPlan = (installation: Installation): LaunchPlan => ({
  ...helperPlan(installation, 'download'),
  env: homePythonEnv(installation.env),
})

export function homePathOffline({ runtimeDir, scriptPath, probe, serve, chat }: LaunchPlans): boolean {
  const isOffline = ({ bin, args, env }: LaunchPlan) =>
    isAbsolute(bin) &&
    bin === homeRuntimePaths(runtimeDir).python &&
    args[0] === scriptPath &&
    env.HF_HUB_OFFLINE === '1' &&
    env.TRANSFORMERS_OFFLINE === '1'
  return runtimeDir !== '' && scriptPath !== '' && [probe, serve, chat].every(isOffline)
}

const helperPlan = ({ runtimeDir, scriptPath, model, env }: Installation, command: string): LaunchPlan => ({
  bin: homeRuntimePaths(runtimeDir).python,
  args: [scriptPath, command, '--model', model],
  env: homeChatEnv(env),
})
