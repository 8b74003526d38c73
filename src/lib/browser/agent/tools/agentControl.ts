/** Hands engines their way to the application's tools, and routes what comes in. The line opens when the first one asks. */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { APP_PANE_TOOL } from '../../../apps/panes/appPaneTool'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import type { ScriptLauncher } from '../../../base/process/scriptLauncher'
import type { McpServer } from '../../../engines/neighbours'
import { engineFamily } from '../../../look/engineFamily'
import type { InterfaceStore } from '../../../look/store/interfaceStore'
import { callInterfaceTool, INTERFACE_TOOL_NAMES } from '../../../look/store/interfaceTools'
import { TEAM_TOOL_NAMES } from '../../../members/handoff/teamTools'
import { type ControlCall, type ControlLine, startControlServer } from '../../controlLine/controlServer'
import type { AgentBrowser } from '../agentBrowser'
import { BROWSER_SERVER_NAME } from './browserTools'
import type { AgentToolsNeighbours } from './neighbours'

export interface AgentControlNeeds {
  agentBrowser: Pick<AgentBrowser, 'call' | 'destroy'>
  interfaceStore: InterfaceStore
  neighbours: AgentToolsNeighbours
  userDataFolder: string
  scriptCommand: ScriptLauncher['scriptCommand']
}

export type AgentBrowserControl = ReturnType<typeof createAgentBrowserControl>

export function createAgentBrowserControl(needs: AgentControlNeeds) {
  const { agentBrowser, interfaceStore, neighbours, scriptCommand } = needs
  const tokenFile = join(needs.userDataFolder, 'agent-browser.token')
  let line: Promise<ControlLine> | undefined

  const call: ControlCall = (name, args, context) => {
    if (name === APP_PANE_TOOL.name) return neighbours.appPanes.call(args, context)
    if (TEAM_TOOL_NAMES.has(name)) return neighbours.teamHandoff.call(name, args, context)
    if (INTERFACE_TOOL_NAMES.includes(name))
      return callInterfaceTool(interfaceStore, name, args, context.engineFamily)
    return agentBrowser.call(name, args, context)
  }

  /** What a script needs to reach the line. The secret isn't among it: lists of processes and engines' logs show these. */
  async function lineVariables(threadKey: string) {
    line ??= startControlServer({ call }).catch(error => {
      line = undefined
      throw error
    })
    const { url, token } = await line
    const written = writeFileAtomic(tokenFile, token, { mode: 0o600, replaceLink: true })
    return {
      NUVRO_BROWSER_URL: url,
      // On a full disk the turn still runs, and its calls are told "unauthorized".
      NUVRO_BROWSER_TOKEN_FILE: await written.then(
        () => tokenFile,
        () => '',
      ),
      ...(threadKey && { NUVRO_BROWSER_THREAD: threadKey }),
    }
  }

  return {
    async agentBrowserMcpServers(threadKey = '', family = ''): Promise<McpServer[]> {
      const { command, args, env } = scriptCommand('browser-tool-server', [], {
        ...(await lineVariables(threadKey)),
        NUVRO_INTERFACE_ENGINE: engineFamily(family),
      })
      const variables = Object.entries(env).map(([name, value = '']) => ({ name, value }))
      return [{ name: BROWSER_SERVER_NAME, command, args, env: variables }]
    },

    async agentBrowserShellEnv(threadKey = ''): Promise<NodeJS.ProcessEnv> {
      const { command, args, env } = scriptCommand('browser-cli', [], await lineVariables(threadKey))
      return { ...env, NUVRO_BROWSER_NODE: command, NUVRO_BROWSER_CLI: args[0] }
    },

    async stopAgentBrowserControl(): Promise<void> {
      const starting = line
      line = undefined
      const started = await starting
      if (!started) return
      started.server.close().closeAllConnections()
      agentBrowser.destroy()
      // A quit waits for nothing that is started here.
      rmSync(tokenFile, { force: true })
    },
  }
}
