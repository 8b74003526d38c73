/** Gives engines access to the application's tools, and routes their calls. */
import { join } from 'node:path'
import { APP_PANE_TOOL } from '../../../apps/panes/appPaneTool'
import type { ScriptLauncher } from '../../../base/process/scriptLauncher'
import type { EngineChat, McpServer } from '../../../engines/neighbours'
import type { InterfaceStore } from '../../../look/store/interfaceStore'
import { callInterfaceTool, INTERFACE_TOOL_NAMES } from '../../../look/store/interfaceTools'
import { TEAM_TOOL_NAMES } from '../../../members/handoff/teamTools'
import type { AskForEngine, ToolCaller } from '../../../security/engineQuestions'
import { type ControlCall, createControlLine } from '../../controlLine/controlLine'
import type { AgentBrowser } from '../agentBrowser'
import { BROWSER_SERVER_NAME } from './browserTools'
import type { AgentToolsNeighbours } from './neighbours'

export interface AgentControlNeeds {
  agentBrowser: Pick<AgentBrowser, 'call' | 'destroy'>
  interfaceStore: InterfaceStore
  askForEngine: AskForEngine
  neighbours: AgentToolsNeighbours
  userDataFolder: string
  scriptCommand: ScriptLauncher['scriptCommand']
}

export type AgentBrowserControl = ReturnType<typeof createAgentBrowserControl>

export function createAgentBrowserControl(needs: AgentControlNeeds) {
  const { agentBrowser, interfaceStore, askForEngine, neighbours, scriptCommand } = needs

  const call: ControlCall<EngineChat> = (name, args, chat, hungUp) => {
    const caller: ToolCaller = { ...chat, askPerson: act => askForEngine(chat, act, hungUp) }
    if (name === APP_PANE_TOOL.name) return neighbours.appPanes.call(args, caller)
    if (TEAM_TOOL_NAMES.has(name)) return neighbours.teamHandoff.call(name, args, caller)
    if (INTERFACE_TOOL_NAMES.includes(name)) return callInterfaceTool(interfaceStore, name, args, chat.engine)
    return agentBrowser.call(name, args, chat)
  }
  const line = createControlLine({ folder: join(needs.userDataFolder, 'agent-browser'), call })

  async function lineVariables(chat: EngineChat) {
    const { url, tokenFile } = await line.connect(chat)
    return { NUVRO_BROWSER_URL: url, NUVRO_BROWSER_TOKEN_FILE: tokenFile }
  }

  return {
    async agentBrowserMcpServers(chat: EngineChat): Promise<McpServer[]> {
      const { command, args, env } = scriptCommand('browser-tool-server', [], await lineVariables(chat))
      const variables = Object.entries(env).map(([name, value = '']) => ({ name, value }))
      return [{ name: BROWSER_SERVER_NAME, command, args, env: variables }]
    },

    async agentBrowserShellEnv(chat: EngineChat): Promise<NodeJS.ProcessEnv> {
      const { command, args, env } = scriptCommand('browser-cli', [], await lineVariables(chat))
      return { ...env, NUVRO_BROWSER_NODE: command, NUVRO_BROWSER_CLI: args[0] }
    },

    async stopAgentBrowserControl(): Promise<void> {
      await line.stop()
      agentBrowser.destroy()
    },
  }
}
