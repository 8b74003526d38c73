import { CODEX_ACCOUNTS, createEngineAccounts } from '../engineAccounts'
import type { EngineTools } from '../engines'
import { createCodexLane } from './codexLane'
import { createCodexModelChoice } from './codexModels'
import { createCodexReadiness } from './codexReadiness'

/** Codex on this computer: its accounts, whether it is ready, and the lane of its chats. */
export function createCodex(tools: EngineTools) {
  const accounts = createEngineAccounts(CODEX_ACCOUNTS, tools)
  const { neighbours } = tools
  const resolveDesktopCodexModel = createCodexModelChoice({
    ...tools,
    codexHome: accounts.defaultFolder,
    catalogIds: () => neighbours.models.lastCatalogEngineIds('codex'),
  })
  return {
    accounts,
    resolveDesktopCodexModel,
    readiness: createCodexReadiness({ ...tools, ...tools.account, accounts }),
    ...createCodexLane({
      ...tools,
      accounts,
      resolveDesktopCodexModel,
      // The chats may be joined to the engines later.
      recordChatGoalUpdates: (...news) => neighbours.threads.recordChatGoalUpdates(...news),
    }),
  }
}
