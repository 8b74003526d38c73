/** A model's shell in the project folder, and the refusals that come before it. */
import type { Fields } from '../../../base/json/fields'
import type { Machine } from '../../../base/machine'
import type { Git } from '../../../base/process/git'
import type { FolderTrust } from '../../../security/folderTrust/folderTrust'
import type { ShellRun } from '../../jobs/backgroundResult'
import type { ChangeGate } from '../changeGate'
import type { RunCommand } from '../commandRunner'
import { textArgument } from '../toolArguments'
import {
  blockedLocalSideEffect,
  commandReferencesExtraReadPath,
  relayShellTimeoutSeconds,
} from './commandRules'
import { gitSshFallbackEnv } from './gitSshFallback'

const LONGEST_OUTPUT = 12_000
const REFUSED = 126
const NOT_STARTED = 127

export interface WorkspaceShellNeeds {
  env: NodeJS.ProcessEnv
  machine: Pick<Machine, 'program'>
  runCommand: RunCommand
  runGit: Git['runGit']
  gitEnv: FolderTrust['gitEnv']
  changeGate: ChangeGate
}

interface ShellTurn {
  workDir: string
  planMode?: boolean
  extraReadPaths?: string[]
  shellEnv?: NodeJS.ProcessEnv | null
  stopped?: AbortSignal
}

export type WorkspaceShell = ReturnType<typeof createWorkspaceShell>

export function createWorkspaceShell(needs: WorkspaceShellNeeds) {
  const { env, machine, runCommand, runGit, gitEnv, changeGate } = needs

  /** Why the command must not run; null when it may. */
  async function refusalOf(command: string, turn: ShellTurn): Promise<string | null> {
    const denied = await changeGate('bash', command, turn)
    if (denied) return denied
    if (commandReferencesExtraReadPath(command, turn.extraReadPaths))
      return 'External attachment paths are read-only through read/search tools; bash cannot access allowlisted attachment paths.'
    return blockedLocalSideEffect(command)
  }

  /** Never fails, and refuses nothing. */
  async function runWorkspaceShell(
    command: string,
    cwd: string,
    timeoutMs: number,
    extraEnv?: NodeJS.ProcessEnv,
    stopped?: AbortSignal,
  ): Promise<Required<ShellRun>> {
    const fullEnv = { ...env, ...extraEnv, ...(await gitEnv(cwd)) }
    const options = { cwd, env: fullEnv, timeoutMs, keep: LONGEST_OUTPUT, shell: true, stopped }
    const { stdout, stderr, status, timedOut, error } = await runCommand(command, [], options)
    if (timedOut)
      return { stdout, stderr: `${stderr}\n[command timed out]`, exitCode: null, outcome: 'timeout' }
    if (error) return { stdout, stderr: error, exitCode: NOT_STARTED, outcome: 'error' }
    return { stdout, stderr, exitCode: status, outcome: status === 0 ? 'ok' : 'error' }
  }

  /** A command that fails is no failure of the tool: that is in `outcome`. */
  async function bash(args: Fields, turn: ShellTurn): Promise<Fields> {
    const { workDir, shellEnv, stopped } = turn
    const command = textArgument(args.command)
    const refusal = await refusalOf(command, turn)
    if (refusal) return { status: 'error', error: refusal, exit_code: REFUSED }

    const probing = { runGit, probe: machine.program('/usr/bin/nc') }
    const fallback = await gitSshFallbackEnv(command, workDir, { ...env, ...shellEnv }, probing)
    const timeoutMs = relayShellTimeoutSeconds(command, args.timeout_seconds) * 1000
    const run = await runWorkspaceShell(command, workDir, timeoutMs, { ...shellEnv, ...fallback }, stopped)
    const { stdout, stderr, outcome, exitCode } = run
    return { status: 'ok', stdout, stderr: stderr.slice(0, LONGEST_OUTPUT), outcome, exit_code: exitCode }
  }

  return { refusalOf, runWorkspaceShell, bash }
}
