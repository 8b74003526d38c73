/**
 * Drafts of running turns in the window's storage. Every window shares that storage, and it outlives a reload and a
 * restart. It may be full or missing: no turn ever fails for it.
 */

import { DAY_MS } from '../../../../lib/base/durations'
import type { Backend, Message, NuvroContext, NuvroTurnReceipt, ReceiptToolEvent } from '../../../../types'
import type { QueuedFollowUp } from '../chatState'

export interface ActiveTurnDraft {
  projectId: string
  threadId: string
  /** Absent until the turn has been sent. */
  requestId?: string
  /** What the saved chat may lack: all messages since it was last saved before this turn, the reply included. */
  messages: Message[]
  /** What the person has lined up behind the turn. */
  queued?: QueuedFollowUp[]
  sessionId?: string | null
  backend?: Backend
  codexModel?: string
  claudeModel?: string
  cursorModel?: string
  nuvroContext?: NuvroContext
  origin?: Message['origin']
  projectName?: string
  projectPath?: string
  /** What the engine was asked. */
  userText?: string
  startedAt?: number
  latestReceipt?: NuvroTurnReceipt
  toolEvents?: ReceiptToolEvent[]
  filesChanged?: string[]
  updatedAt: number
}

const KEY = 'tarquen:active-turn-draft:v2:'
/** Earlier versions kept one draft in all. */
const LEGACY_KEY = 'tarquen:active-turn-draft:v1'
const OLDEST_MS = 14 * DAY_MS
const MOST_DRAFTS = 24

export type ActiveTurnDrafts = ReturnType<typeof createActiveTurnDrafts>

export function createActiveTurnDrafts(storage: Storage | undefined, now: () => number) {
  const keyOf = (projectId: string, threadId: string) => `${KEY}${projectId}:${threadId}`

  function read(key: string): ActiveTurnDraft | undefined {
    try {
      const draft = JSON.parse(storage?.getItem(key) ?? 'null')
      return draft?.threadId && Array.isArray(draft.messages) ? draft : undefined
    } catch {
      return undefined
    }
  }

  function attempt(write: () => void): void {
    try {
      write()
    } catch {
      // A turn without a draft is better than no turn.
    }
  }

  const drafts = {
    writeActiveTurnDraft: (draft: ActiveTurnDraft) =>
      attempt(() => storage?.setItem(keyOf(draft.projectId, draft.threadId), JSON.stringify(draft))),

    readActiveTurnDraft: (projectId: string, threadId: string) => read(keyOf(projectId, threadId)),

    clearActiveTurnDraft: (projectId: string, threadId: string) =>
      attempt(() => storage?.removeItem(keyOf(projectId, threadId))),

    /** Newest first. Moves the draft of an earlier version to its place, and drops what nobody will come back for. */
    readAllActiveTurnDrafts(): ActiveTurnDraft[] {
      const legacy = read(LEGACY_KEY)
      if (legacy) drafts.writeActiveTurnDraft(legacy)
      attempt(() => storage?.removeItem(LEGACY_KEY))

      const found = keysOf(storage).flatMap(key => (key.startsWith(KEY) ? (read(key) ?? []) : []))
      found.sort((a, b) => (b.updatedAt ?? 0) - (a.updatedAt ?? 0))
      const isKept = (draft: ActiveTurnDraft, place: number) =>
        place < MOST_DRAFTS && !(now() - (draft.updatedAt ?? 0) > OLDEST_MS)
      return found.filter((draft, place) => {
        if (isKept(draft, place)) return true
        drafts.clearActiveTurnDraft(draft.projectId, draft.threadId)
        return false
      })
    },

    /** The chat whose draft another window has written or, having saved the chat, removed. */
    changedElsewhere({ key, newValue }: Pick<StorageEvent, 'key' | 'newValue'>) {
      if (!key?.startsWith(KEY)) return undefined
      const [projectId, threadId] = splitAtFirst(key.slice(KEY.length), ':')
      return { projectId, threadId, isSaved: newValue === null }
    },
  }
  return drafts
}

function keysOf(storage: Storage | undefined): string[] {
  try {
    return Array.from({ length: storage?.length ?? 0 }, (_, place) => storage!.key(place)!)
  } catch {
    return []
  }
}

function splitAtFirst(text: string, separator: string): [string, string] {
  const place = text.indexOf(separator)
  return [text.slice(0, place), text.slice(place + 1)]
}
