/**
 * Notices whom the helpers of one turn write to while several work together. Not everything that a helper does is told
 * to us, so as long as anybody works, the latest steps of each are read now and then.
 */
import type { ChatHelperUpdate } from '../../../types'
import { contactRecipients, isAtWork, isLaunch } from './helpers'
import type { CodexItem } from './protocol'

const INTERVAL_MS = 3000

export interface FleetObserverNeeds {
  /** The lead's Codex thread. */
  parentId: string
  /** The latest steps of a helper. */
  readRecent: (helperId: string) => Promise<CodexItem[]>
  publish: (update: ChatHelperUpdate) => void
  /** Whether the turn still runs. */
  isCurrent: () => boolean
  intervalMs?: number
}

export function createFleetObserver({
  parentId,
  readRecent,
  publish,
  isCurrent,
  intervalMs = INTERVAL_MS,
}: FleetObserverNeeds) {
  /** The helpers that this turn launched. */
  const members = new Set<string>()
  const atWork = new Set<string>()
  const beingRead = new Set<string>()
  const published = new Map<string, Set<string | null>>()
  let polling: NodeJS.Timeout | undefined

  function stop(): void {
    clearInterval(polling)
    polling = undefined
  }

  function observe(senderId: string, items: readonly CodexItem[]): void {
    if (!isCurrent()) return
    const known = published.get(senderId) ?? new Set()
    const news = contactRecipients(items, senderId, parentId, members).filter(id => !known.has(id))
    if (news.length === 0) return
    published.set(senderId, new Set([...known, ...news]))
    publish({ id: senderId, at: Date.now(), contacts: news })
  }

  async function read(id: string): Promise<void> {
    beingRead.add(id)
    // The next round tries again.
    const items = await readRecent(id).catch(() => [])
    beingRead.delete(id)
    observe(id, items)
  }

  function poll(): void {
    if (!isCurrent()) stop()
    else for (const id of atWork) if (!beingRead.has(id)) read(id)
  }

  return {
    members: members as ReadonlySet<string>,
    observe,
    stop,

    /** Takes a step of the lead's thread and what it told of the helpers. */
    update(item: CodexItem, updates: readonly ChatHelperUpdate[]): void {
      for (const update of updates) {
        if (isLaunch(item)) members.add(update.id)
        if (members.has(update.id) && isAtWork(update)) atWork.add(update.id)
        else atWork.delete(update.id)
      }
      if (atWork.size === 0) stop()
      else if (members.size > 1) polling ??= setInterval(poll, intervalMs).unref()
    },
  }
}
