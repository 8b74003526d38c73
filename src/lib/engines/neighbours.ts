/**
 * What the engines ask of other areas. As long as an area isn't there, its entry of `noNeighbours` answers that nothing
 * is known or nothing is to be done; the main entry replaces the entry when the area exists.
 */
export interface EngineNeighbours {
  browser: {
    /** The tools with which an engine works in the browser beside the chat. Fails when they can't be had. */
    agentBrowserMcpServers(threadKey: string, engine: 'claude' | 'codex'): Promise<McpServer[]>
  }
  apps: {
    /** What the app that the person has chosen tells Claude about its role, as arguments of Claude's program. */
    activeAppProfileClaudeArgs(): Promise<string[]>
  }
}

export interface McpServer {
  name: string
  command: string
  args: string[]
  env: { name: string; value: string }[]
}

export const noNeighbours: EngineNeighbours = {
  browser: { agentBrowserMcpServers: async () => [] },
  apps: { activeAppProfileClaudeArgs: async () => [] },
}
