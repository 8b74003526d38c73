/** Follows the helpers of one turn beyond what its own thread tells: their last word, and whom they write to. */
import type { ChatHelperUpdate } from '../../../types'
import type { JsonRpc } from '../../base/process/jsonRpc'
import { createFleetObserver } from './fleetObserver'
import { helperResult } from './helpers'
import type { CodexItem, CodexThread } from './protocol'

const READ_TIMEOUT_MS = 2500
const RECENT_ITEMS = 16

export interface HelperWatchNeeds {
  /** The lead's Codex thread. */
  parentId: string
  rpc: Pick<JsonRpc, 'request'>
  publish: (update: ChatHelperUpdate) => void
  /** Whether the turn still runs. */
  isCurrent: () => boolean
}

export type HelperWatch = ReturnType<typeof createHelperWatch>

export function createHelperWatch({ parentId, rpc, publish, isCurrent }: HelperWatchNeeds) {
  const finished = new Map<string, ChatHelperUpdate>()
  const fleet = createFleetObserver({ parentId, readRecent, publish, isCurrent })

  async function readRecent(threadId: string): Promise<CodexItem[]> {
    const page = { threadId, sortDirection: 'desc', limit: RECENT_ITEMS }
    const { data = [] } = await rpc.request<{ data?: { item?: CodexItem }[] }>(
      'thread/items/list',
      page,
      READ_TIMEOUT_MS,
    )
    return data.flatMap(({ item }) => item ?? [])
  }

  async function publishLastWord(update: ChatHelperUpdate): Promise<void> {
    const whole = { threadId: update.id, includeTurns: true }
    const { thread } = await rpc.request<{ thread?: CodexThread }>('thread/read', whole, READ_TIMEOUT_MS)
    // The helper may be working again by now.
    if (!thread || !isCurrent() || finished.get(update.id) !== update) return
    const result = helperResult(thread, parentId, update.id, fleet.members)
    if (result) publish(result)
  }

  return {
    observe: fleet.observe,
    stop: fleet.stop,

    /** Takes a step of the lead's thread and what it told of the helpers. */
    observeHelpers(item: CodexItem, updates: readonly ChatHelperUpdate[]): void {
      fleet.update(item, updates)
      for (const update of updates) {
        if (update.restarted) finished.delete(update.id)
        if (update.status !== 'finished' || finished.has(update.id)) continue
        if (update.response && !fleet.members.has(update.id)) continue
        finished.set(update.id, update)
        // Else the lead's account of the helper has to do.
        publishLastWord(update).catch(() => {})
      }
    },
  }
}
