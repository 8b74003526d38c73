/** Connects a chat to its cloud computer: the tool server that its engine starts, and the news of a computer that wakes. */
import { join } from 'node:path'
import type { CloudBinding } from '../../../types'
import type { ScriptLauncher } from '../../base/process/scriptLauncher'
import { createControlLine } from '../../browser/controlLine/controlLine'
import type { CloudSeat } from '../../engines/acp/cloudProject'
import type { AcpNeighbours } from '../../engines/acp/neighbours'
import type { McpServer } from '../../engines/neighbours'
import { type CloudToolsNeeds, createCloudTools } from './agentCloudTools'
import {
  CLOUD_CALL_TIMEOUT_MS,
  CLOUD_SERVER_NAME,
  LOCAL_TOOLS_OFF_IN_CLOUD,
  withCloudNote,
} from './cloudToolTable'
import type { WakeProgress } from './computerWakes'

export interface CloudComputerNeeds extends Omit<CloudToolsNeeds, 'onWake'> {
  userDataFolder: string
  scriptCommand: ScriptLauncher['scriptCommand']
}

type ForChats = AcpNeighbours['cloudComputer']

export function createCloudComputer({ userDataFolder, scriptCommand, ...needs }: CloudComputerNeeds) {
  const cloudTurnsByWorkspace = new Map<string, Parameters<ForChats['wakeComputer']>[1]>()
  const tellCloudWake = ({ workspaceId }: CloudBinding, progress: WakeProgress) =>
    cloudTurnsByWorkspace.get(workspaceId)?.tell({ type: 'cloud_computer', ...progress })
  const cloudTools = createCloudTools({ ...needs, onWake: tellCloudWake })
  const line = createControlLine<CloudSeat>({
    folder: join(userDataFolder, 'agent-cloud'),
    call: cloudTools.call,
  })

  async function agentCloudMcpServers({ businessId, workspaceId, owner }: CloudSeat): Promise<McpServer[]> {
    const { url, tokenFile } = await line.connect({ businessId, workspaceId, owner })
    const { command, args, env } = scriptCommand('cloud-tool-server', [], {
      NUVRO_CLOUD_URL: url,
      NUVRO_CLOUD_TOKEN_FILE: tokenFile,
    })
    const variables = Object.entries(env).map(([name, value = '']) => ({ name, value }))
    return [{ name: CLOUD_SERVER_NAME, command, args, env: variables }]
  }

  const forChats: ForChats = {
    withCloudNote,
    wakeComputer(seat, turn) {
      cloudTurnsByWorkspace.set(seat.workspaceId, turn)
      return cloudTools.wakeComputer(seat)
    },
    cloudSession: async seat => ({
      mcpServers: await agentCloudMcpServers(seat),
      // Without the search, the tools are there when the engine starts and not only in the middle of a turn.
      env: { ENABLE_TOOL_SEARCH: 'false', MCP_TOOL_TIMEOUT: String(CLOUD_CALL_TIMEOUT_MS) },
      localToolsOff: LOCAL_TOOLS_OFF_IN_CLOUD,
    }),
  }

  return {
    ...cloudTools,
    forChats,
    stop: line.stop,
  }
}
