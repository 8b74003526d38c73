import type { Thread } from '../../../types'
import { CODEX_ACCOUNTS, createEngineAccounts } from '../engineAccounts'
import type { EngineTools } from '../engines'
import { createCodexLane } from './codexLane'
import { createCodexModelChoice } from './codexModels'
import { createCodexReadiness } from './codexReadiness'
import { refreshSavedChatGoals } from './savedGoals'
import { refreshSavedFleet } from './savedHelpers'

/** Codex on this computer: its accounts, whether it is ready, and the lane of its chats. */
export function createCodex(tools: EngineTools) {
  const accounts = createEngineAccounts(CODEX_ACCOUNTS, tools)
  const { neighbours } = tools
  const resolveDesktopCodexModel = createCodexModelChoice({
    ...tools,
    codexHome: accounts.defaultFolder,
    catalogIds: () => neighbours.models.lastCatalogEngineIds('codex'),
  })

  /** The active account's first. */
  async function accountHomes(): Promise<string[]> {
    const { activeProfileId, profiles } = await accounts.load()
    const inOrder = [...profiles.filter(({ id }) => id === activeProfileId), ...profiles]
    return [...new Set(inOrder.flatMap(({ codexHome }) => codexHome || []))]
  }

  return {
    accounts,
    refreshSavedChatGoals: (thread: Thread) => refreshSavedChatGoals(thread, accountHomes),
    refreshSavedFleet: (thread: Thread) => refreshSavedFleet(thread, accountHomes),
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
