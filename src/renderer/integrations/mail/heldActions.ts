/**
 * Archives and deletions that wait a moment for an undo. A closing window can't finish them, so each is also saved in
 * the window storage until it is done, and the next inbox completes the rest.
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
  /** Identifies the person and the project. Actions held for others are left alone. */
  place: string
  /** Returns whether the action is settled: done, or its failure shown. */
  send: (held: HeldAction) => Promise<boolean>
  onChange: (waiting: HeldAction[]) => void
}

export function createHeldActions({ place, send, onChange }: HeldActionsNeeds) {
  /** Messages that were put away together are also restored together. */
  const timers = new Map<readonly HeldAction[], ReturnType<typeof setTimeout>>()
  const underWay = new Set<string>()

  const stored = () => listOf<StoredAction>(jsonOf(windowStorage.read(STORAGE_KEY) ?? '')).filter(isRecord)
  const store = (actions: StoredAction[]) => windowStorage.write(STORAGE_KEY, JSON.stringify(actions))
  function forget(gone: readonly HeldAction[]): void {
    const ids = new Set(gone.map(({ id }) => id))
    store(stored().filter(other => other.place !== place || !ids.has(other.id)))
  }
  const waiting = () => [...timers.keys()].flat()

  function release(held: readonly HeldAction[]): void {
    clearTimeout(timers.get(held))
    timers.delete(held)
    onChange(waiting())
  }

  async function commit(held: readonly HeldAction[]): Promise<void> {
    release(held)
    for (const { id } of held) underWay.add(id)
    // One at a time, as the mailbox may not accept so many at once.
    for (const action of held) {
      if (await send(action)) forget([action])
      underWay.delete(action.id)
    }
  }

  return {
    hold(held: readonly HeldAction[]): void {
      const dueAt = Date.now() + GRACE_MS
      store([...stored(), ...held.map(action => ({ ...action, place, dueAt }))])
      timers.set(held, setTimeout(commit, GRACE_MS, held))
      onChange(waiting())
    },

    /** Undoes the latest group. */
    undo(): readonly HeldAction[] {
      const held = [...timers.keys()].at(-1)
      if (!held) return []
      release(held)
      forget(held)
      return held
    },

    sendAll(): void {
      for (const held of [...timers.keys()]) void commit(held)
    },

    /** Sends what an earlier inbox left behind, and returns it. */
    sendLeftovers(): HeldAction[] {
      const own = new Set([...underWay, ...waiting().map(({ id }) => id)])
      const left = stored().filter(
        held => held.place === place && held.dueAt < Date.now() && !own.has(held.id),
      )
      void commit(left.map(({ id, action, accountId }) => ({ id, action, accountId })))
      return left
    },
  }
}
