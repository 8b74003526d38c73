/** The cloud engine's hands on this computer, put together. */
import { createGit } from '../../base/process/git'
import { createChangeGate } from './changeGate'
import { createCommandRunner } from './commandRunner'
import { createLocalFileOp, type LocalFileOpNeeds } from './files/localFileOp'
import { createLocalNuvroCliOp, type LocalNuvroCliOpNeeds } from './productCli/localNuvroCliOp'
import { type BackgroundJobsNeeds, createBackgroundJobs } from './relay/backgroundJobs'
import { mergeDesktopToolEvents } from './relay/toolEvents'
import { createToolRelay, type ToolRelayNeeds } from './relay/toolRelay'
import { createWorkspaceShell, type WorkspaceShellNeeds } from './shell/workspaceShell'
import { createFileIndex } from './workspace/listWorkspaceFiles'
import { createRipgrep, type RipgrepRunnerNeeds } from './workspace/ripgrep'

export type DesktopToolsNeeds = { home: string } & RipgrepRunnerNeeds &
  Pick<WorkspaceShellNeeds, 'machine' | 'gitEnv'> &
  Pick<LocalFileOpNeeds, 'checkpoints' | 'changeMarkdown'> &
  Pick<LocalNuvroCliOpNeeds, 'nuvroCli'> &
  Pick<BackgroundJobsNeeds, 'postNuvro2BackgroundResult'> &
  Omit<ToolRelayNeeds, 'localFileOp' | 'localNuvroCliOp' | 'startInBackground'>

export type DesktopTools = ReturnType<typeof createDesktopTools>

export function createDesktopTools(needs: DesktopToolsNeeds) {
  const { home, env, machine, agentPathEnv, gitEnv, logTelemetry, nuvroCli } = needs
  const { checkpoints, changeMarkdown, postNuvro2BackgroundResult } = needs

  const { runCommand, endCommands } = createCommandRunner()
  const { runGit } = createGit(agentPathEnv)
  const runRipgrep = createRipgrep({ env, machine, agentPathEnv })
  const changeGate = createChangeGate(home)
  const shell = createWorkspaceShell({ env, machine, runCommand, runGit, gitEnv, changeGate })

  return {
    handleNuvro2RemoteToolCall: createToolRelay({
      apiJson: needs.apiJson,
      logTelemetry,
      localFileOp: createLocalFileOp({
        runRipgrep,
        shell,
        changeGate,
        checkpoints,
        changeMarkdown,
      }),
      localNuvroCliOp: createLocalNuvroCliOp({ nuvroCli, agentPathEnv, runCommand }),
      startInBackground: createBackgroundJobs({ shell, logTelemetry, postNuvro2BackgroundResult }),
      runAgentAppHands: needs.runAgentAppHands,
      runNuvro2DispatchScout: needs.runNuvro2DispatchScout,
      neighbours: needs.neighbours,
    }),
    mergeDesktopToolEvents,
    listWorkspaceFiles: createFileIndex({ home, runRipgrep }),
    endCommands,
  }
}
