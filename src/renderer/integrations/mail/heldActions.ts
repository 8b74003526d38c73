/**
 * Archives and deletions that wait a moment for an undo. A window that is closed gets no last word, so each is also kept
 * in the window storage until it is done, and the next inbox finishes what was left.
 */
import { listOf } from '../../../lib/base/json/fields'
import { isRecord, jsonOf } from '../../../lib/base/json/json'
import { windowStorage } from '../../windowStorage'

export const GRACE_MS = 5000
const STORAGE_KEY = 'tarquen:inbox-held-actions:v1'

export interface HeldAction {
  id: string
  action: 'archive' | 'trash'
  accountId: string
}

interface StoredAction extends HeldAction {
  place: string
  dueAt: number
}

export interface HeldActionsNeeds {
  /** Names the person and the project. What was held for others is left alone. */
  place: string
  /** Answers whether the action is dealt with: done, or its failure told. */
  send: (held: HeldAction) => Promise<boolean>
  onChange: (waiting: HeldAction[]) => void
}

export function createHeldActions({ place, send, onChange }: HeldActionsNeeds) {
  const timers = new Map<HeldAction, ReturnType<typeof setTimeout>>()
  const underWay = new Set<string>()

  const stored = () => listOf<StoredAction>(jsonOf(windowStorage.read(STORAGE_KEY) ?? '')).filter(isRecord)
  const store = (actions: StoredAction[]) => windowStorage.write(STORAGE_KEY, JSON.stringify(actions))
  const forget = ({ id }: HeldAction) =>
    store(stored().filter(other => other.place !== place || other.id !== id))

  function release(held: HeldAction): void {
    clearTimeout(timers.get(held))
    timers.delete(held)
    onChange([...timers.keys()])
  }

  async function commit(held: HeldAction): Promise<void> {
    release(held)
    underWay.add(held.id)
    if (await send(held)) forget(held)
    underWay.delete(held.id)
  }

  return {
    hold(held: HeldAction): void {
      store([...stored(), { ...held, place, dueAt: Date.now() + GRACE_MS }])
      timers.set(held, setTimeout(commit, GRACE_MS, held))
      onChange([...timers.keys()])
    },

    /** Takes back the newest. */
    undo(): HeldAction | undefined {
      const held = [...timers.keys()].at(-1)
      if (!held) return undefined
      release(held)
      forget(held)
      return held
    },

    sendAll(): void {
      for (const held of [...timers.keys()]) void commit(held)
    },

    /** Sends what an earlier inbox left behind, and answers it. */
    sendLeftovers(): HeldAction[] {
      const own = new Set([...underWay, ...[...timers.keys()].map(({ id }) => id)])
      const left = stored().filter(
        held => held.place === place && held.dueAt < Date.now() && !own.has(held.id),
      )
      for (const { id, action, accountId } of left) void commit({ id, action, accountId })
      return left
    },
  }
}
