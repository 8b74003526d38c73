import type { Account } from '../account/account'
import type { RequestRegistry } from '../application/requests/requestRegistry'
import type { RunningWork } from '../application/requests/runningWork'
import type { Settings } from '../application/settings'
import type { FileQueue } from '../base/files/fileQueue'
import type { AgentPathEnv } from '../base/process/agentPathEnv'
import { createExecutableSearch } from '../base/process/findExecutable'
import type { RunProcessCapture } from '../base/process/runProcessCapture'
import type { Chat } from '../chat/chat'
import type { ProjectPaths } from '../projects/projectPaths'
import type { FileAccess } from '../security/fileAccess/fileAccess'
import type { FolderTrust } from '../security/folderTrust/folderTrust'
import type { LogTelemetry } from '../telemetry/logTelemetry'
import { createChatFolder } from './chatFolder'
import { createAskClaude } from './claude/askClaude'
import { createClaude } from './claude/claude'
import { NO_GIT_STATUS } from './claude/foreignFolder'
import { createCliReadiness } from './cliReadiness'
import { createCodex } from './codex/codex'
import { createEnginePrograms } from './engineProgram'
import { createEngineSearch } from './findEngine'
import type { EngineNeighbours } from './neighbours'

export interface EnginesNeeds {
  home: string
  env: NodeJS.ProcessEnv
  /** The folder that holds the application's code. */
  appFolder: string
  settings: Pick<Settings, 'backendUrl'>
  logTelemetry: LogTelemetry
  queueFileOperation: FileQueue['queueFileOperation']
  agentPathEnv: AgentPathEnv
  runProcessCapture: RunProcessCapture
  chat: Chat
  requests: RequestRegistry
  runningWork: RunningWork
  account: Pick<Account, 'loadNuvroCreds' | 'loadNuvroCredsAsync' | 'defaultConfigCwdAsync'>
  fileAccess: Pick<FileAccess, 'isAuthorizedChatCwdAsync'>
  folderTrust: Pick<
    FolderTrust,
    'isTrusted' | 'askBeforeWork' | 'suitsAnyAgent' | 'mayFollowEnvFile' | 'gitEnv'
  >
  projectPaths: Pick<ProjectPaths, 'safeProjectPathAsync'>
  neighbours: EngineNeighbours
}

/** An engine's program for a single run outside of its chats. */
export interface EngineForOneRun {
  /** The bare name when it lies in none of its usual places. */
  find(): Promise<string>
  /** Of the active account. */
  env(): Promise<NodeJS.ProcessEnv>
}

/** What each engine on this computer gets to work with. */
export type EngineTools = EnginesNeeds & ReturnType<typeof toolsFor>

export type Engines = ReturnType<typeof createEngines>

/** The coding engines. A new one is one entry here, and another in `lanes`. */
export function createEngines(needs: EnginesNeeds) {
  const tools = toolsFor(needs)
  const claude = createClaude({ ...needs, ...tools })
  const codex = createCodex({ ...needs, ...tools })
  const readiness = createCliReadiness({ ...needs, ...tools, claude, codex })
  const claudeOnce: EngineForOneRun = {
    find: tools.search.findClaudeBinaryAsync,
    env: async () => ({
      ...(await claude.environment.claudeProcessEnv(await claude.accounts.activeProfile())),
      ...NO_GIT_STATUS,
    }),
  }
  const codexOnce: EngineForOneRun = {
    find: tools.search.findCodexBinaryAsync,
    env: async () => codex.accounts.accountEnv(await codex.accounts.activeProfile()),
  }
  const forOneRun = {
    claude: { ...claudeOnce, ask: createAskClaude({ ...needs, ...claudeOnce }) },
    codex: codexOnce,
  }
  return { ...tools, ...readiness, claude, codex, forOneRun, lanes: [claude.lane, codex.lane] }
}

function toolsFor({ agentPathEnv, account, fileAccess, folderTrust, ...needs }: EnginesNeeds) {
  // By folder, noted when a chat enters it: a program is started at once, and can't wait.
  const gitEnvs = new Map<string, NodeJS.ProcessEnv>()
  return {
    programs: createEnginePrograms({ envIn: folder => gitEnvs.get(folder) }),
    search: createEngineSearch({ ...needs, findExecutableOnPathAsync: createExecutableSearch(agentPathEnv) }),
    chatFolder: createChatFolder({
      ...account,
      ...fileAccess,
      async enter(folder, page) {
        if (page) await folderTrust.askBeforeWork(folder, page)
        gitEnvs.set(folder, await folderTrust.gitEnv(folder))
      },
    }),
  }
}
