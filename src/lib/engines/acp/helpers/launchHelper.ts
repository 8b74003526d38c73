/** Starts a helper for a chat, with its tools, and brings its session to where it takes prompts. */
import type { ClaudeAccountProfile } from '../../../../types'
import type { AgentPathEnv } from '../../../base/process/agentPathEnv'
import type { FolderTrust } from '../../../security/folderTrust/folderTrust'
import { bringsSettings } from '../../../security/folderTrust/folderWishes'
import type { LogTelemetry } from '../../../telemetry/logTelemetry'
import { readForeignFolder } from '../../claude/foreignFolder'
import { foreignFolderArguments } from '../../codex/foreignFolder'
import type { EngineAccounts } from '../../engineAccounts'
import type { EnginePrograms } from '../../engineProgram'
import type { BrowserToolsFamily, McpServer } from '../../neighbours'
import { startAcpAgent } from '../acpAgent'
import { type AcpSession, type ConfirmedModel, initializeAcpSession } from '../acpSession'
import { ANTIGRAVITY, acpProcessKey, CLAUDE_ACP, type TurnSettings } from '../acpTurn'
import { configureAntigravityAcpSession } from '../antigravity/antigravitySession'
import type { AdapterVersions } from '../claude/adapterVersions'
import { claudeSessionOptions, configureClaudeAcpSession } from '../claude/claudeSession'
import type { AcpNeighbours } from '../neighbours'
import type { Measure } from '../phases'
import type { AcpCommand, AcpEngine } from '../registry/engineTable'
import type { Helper, HelperPool } from './helperPool'

const CODEX_ACP = 'codex-acp'
const BROWSER_FAMILIES = new Map<string, BrowserToolsFamily>([
  [CLAUDE_ACP, 'claude'],
  [CODEX_ACP, 'codex'],
  [ANTIGRAVITY, 'antigravity'],
])

/** The agents that are told to leave out what came with a folder, and whose settings those are. */
const SETTINGS_LEFT_OUT = new Map<string, 'Claude' | 'Codex'>([
  [CLAUDE_ACP, 'Claude'],
  [CODEX_ACP, 'Codex'],
])

/** Whether trust in the folder decides what this agent takes from it. */
export async function heedsTrust(engineId: string, folder: string): Promise<boolean> {
  const settings = SETTINGS_LEFT_OUT.get(engineId)
  return settings !== undefined && bringsSettings(folder, [settings])
}

export interface LaunchNeeds {
  appVersion: string
  logTelemetry: LogTelemetry
  agentPathEnv: AgentPathEnv
  userDataFolder: string
  folderTrust: Pick<FolderTrust, 'isTrusted'>
  programs: Pick<EnginePrograms, 'start' | 'programsLeftOut'>
  claudeAccounts: Pick<EngineAccounts<ClaudeAccountProfile>, 'accountEnv'>
  adapterVersions: AdapterVersions
  pool: HelperPool
  neighbours: AcpNeighbours
}

export interface Launch extends TurnSettings {
  engine: AcpEngine
  command: AcpCommand
  measure: Measure
  /** After it has aborted, nothing more is started. */
  signal: AbortSignal
  /** Hears of each process as soon as there is one. */
  onSpawn: (helper: Helper) => void
}

/** A launch that fails leaves no process behind. */
export function createHelperLaunch(needs: LaunchNeeds) {
  const { logTelemetry, adapterVersions, pool, neighbours } = needs

  async function surroundingsOf(launch: Launch) {
    const { engineId, threadId, cwd, command, claude, cloud, model, measure } = launch
    // The folder of a chat on a cloud computer is our own, and empty.
    const isTrusted = cloud !== undefined || (await needs.folderTrust.isTrusted(cwd))
    const engine = BROWSER_FAMILIES.get(engineId)
    // Without the browser beside the chat the agent still does the rest.
    const browserTools: McpServer[] = engine
      ? await measure('browser_mcp_setup', () =>
          neighbours.browser.agentBrowserMcpServers({ threadId, folder: cwd, engine }),
        ).catch(() => [])
      : []
    const cloudSession =
      cloud &&
      (await measure('cloud_mcp_setup', () => neighbours.cloudComputer.cloudSession(cloud)).catch(cause => {
        throw new Error('Could not connect this chat to the cloud computer. Try again.', { cause })
      }))
    return {
      mcpServers: [...browserTools, ...(cloudSession?.mcpServers ?? [])],
      claudeOptions:
        claude &&
        claudeSessionOptions(isTrusted ? null : await readForeignFolder(cwd), cloudSession?.localToolsOff),
      isTrusted,
      env: {
        ...(claude ? needs.claudeAccounts.accountEnv(claude.profile) : needs.agentPathEnv()),
        ...command.env,
        ...(claude && model && { ANTHROPIC_MODEL: model }),
        ...cloudSession?.env,
      },
    }
  }

  async function open(
    launch: Launch,
    { env, isTrusted, ...tools }: Awaited<ReturnType<typeof surroundingsOf>>,
    named: string[],
  ) {
    const { engine, engineId, threadId, cwd, resume, command, measure } = launch
    launch.signal.throwIfAborted()
    const args = isTrusted
      ? named
      : [
          ...runnerArguments(command.cmd, named, needs.userDataFolder),
          ...(engineId === CODEX_ACP ? await foreignFolderArguments(cwd, env) : []),
        ]
    // Claude's adapter asks Claude who is signed in, with all settings of the folder in which the adapter was started. If
    // that takes too long, the adapter stops it, and Claude runs the folder's hooks for the end of a session.
    const startsIn = launch.claude && !isTrusted ? needs.userDataFolder : cwd
    const helper = await measure('spawn', () => {
      const onUpdate = (update: Record<string, unknown>) => pool.observeUpdate(started, update)
      const options = { engine, command: command.cmd, args, cwd, env, graceMs: pool.graceMs, onUpdate }
      const agent = startAcpAgent(needs.programs, { ...options, startsIn })
      const key = acpProcessKey(launch)
      const programsLeftOut = needs.programs.programsLeftOut(cwd)
      const started: Helper = { agent, key, engineId, threadId, cwd, isTrusted, programsLeftOut }
      pool.add(started)
      launch.onSpawn(started)
      return started
    })
    const session = await initializeAcpSession(helper.agent, {
      ...tools,
      engine,
      cwd,
      resume,
      measure,
      appVersion: needs.appVersion,
      launchCmd: command.cmd,
      noteResumeLost: lost => launch.signal.aborted || pool.noteResumeLost(lost),
    }).catch(dropping(helper))
    return { helper, session }
  }

  /** The newest adapter first; when that doesn't start, the pinned one, now and from now on. */
  async function openClaude(launch: Launch, openWith: (args: string[]) => ReturnType<typeof open>) {
    const { args, version, pinned, upgraded } = await adapterVersions.resolveClaudeAdapterArgs(
      launch.command.args,
    )
    try {
      return { ...(await openWith(args)), version }
    } catch (error) {
      if (!upgraded || !version || launch.signal.aborted) throw error
      await adapterVersions.markAdapterVersionBad(version)
      logTelemetry('claude_acp_adapter_fallback', { version, pinned })
      return { ...(await openWith(launch.command.args)), version: pinned }
    }
  }

  async function configure(
    { engineId, claude, model, measure }: Launch,
    {
      helper: { agent },
      session,
      version = null,
    }: { helper: Helper; session: AcpSession; version?: string | null },
  ): Promise<ConfirmedModel> {
    // The catalog can do without these models.
    if (claude) {
      neighbours.models.recordClaudeLiveModels(session.result, version).catch(() => {})
      return configureClaudeAcpSession(agent, session, { model, effort: claude.effort, measure })
    }
    if (engineId === ANTIGRAVITY) {
      neighbours.models.recordAntigravityLiveModels(session.result).catch(() => {})
      return configureAntigravityAcpSession(agent, session, { model, measure })
    }
    return { confirmedModel: null, confirmedModelValue: null }
  }

  const dropping = (helper: Helper) => (error: unknown) => {
    pool.stop(helper)
    throw error
  }

  return async function launchHelper(launch: Launch): Promise<Required<Helper>> {
    const surroundings = await surroundingsOf(launch)
    const openWith = (args: string[]) => open(launch, surroundings, args)
    const opened = await (launch.claude ? openClaude(launch, openWith) : openWith(launch.command.args))
    const { helper, session } = opened
    const confirmed = await configure(launch, opened).catch(dropping(helper))
    await pool.captureBaseline(helper)
    const hasBrowserTools = surroundings.mcpServers.some(({ name }) => name === 'nuvro-browser')
    return Object.assign(helper, { session: { id: session.id, hasBrowserTools, ...confirmed } })
  }
}

/** Package runners take packages, and where to fetch them, from the folder in which they start, unless they are told. */
function runnerArguments(command: string, args: string[], ownFolder: string): string[] {
  if (command === 'npx') return ['--prefix', ownFolder, ...args]
  return command === 'uvx' ? ['--no-config', ...args] : args
}
