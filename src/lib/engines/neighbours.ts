/** What the engines ask of other areas. `src/assembly/slots.ts` says who answers. */
import type { CatalogEngineId, CodexThreadGoal } from '../../types'

export interface EngineNeighbours {
  browser: {
    /** The tools with which an engine works in the browser beside the chat. Fails when they can't be had. */
    agentBrowserMcpServers(chat: EngineChat): Promise<McpServer[]>
  }
  apps: {
    /** What the app that the person has chosen tells Claude about its role. */
    activePersona(): Promise<string>
  }
  threads: {
    /** Writes into a saved chat how goals went on after their reply had ended. */
    recordChatGoalUpdates(
      projectId: string,
      threadId: string,
      goals: readonly CodexThreadGoal[],
    ): Promise<unknown>
  }
  models: {
    /** The models that the last model catalog had for an engine. */
    lastCatalogEngineIds(engine: CatalogEngineId): readonly string[]
  }
}

export type BrowserToolsFamily = 'claude' | 'codex' | 'antigravity' | 'devin'

/** Whom an engine's tools serve. */
export interface EngineChat {
  threadId: string
  /** The folder in which the engine works. */
  folder: string
  engine: BrowserToolsFamily | 'nuvro'
}

export interface McpServer {
  name: string
  command: string
  args: string[]
  env: { name: string; value: string }[]
}
