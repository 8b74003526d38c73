import { CLAUDE_ACCOUNTS, createEngineAccounts } from '../engineAccounts'
import type { EngineTools } from '../engines'
import { createClaudeEnvironment } from './claudeEnvironment'
import { createClaudeLane } from './claudeLane'
import { createClaudeReadiness } from './claudeReadiness'

/** Claude Code on this computer: its accounts, whether it is ready, and the lane of its chats. */
export function createClaude(tools: EngineTools) {
  const accounts = createEngineAccounts(CLAUDE_ACCOUNTS, tools)
  const environment = createClaudeEnvironment({ ...tools, accounts })
  return {
    accounts,
    environment,
    readiness: createClaudeReadiness({ ...tools, accounts, environment }),
    ...createClaudeLane({ ...tools, accounts, environment }),
  }
}
