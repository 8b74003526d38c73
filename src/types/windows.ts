import type { EngineModels } from '../lib/chat/engineModels'

/** Which window may change a chat: each chat has one editor, others show it. */
export interface ChatWindowState {
  threadId: string
  /** A turn is running. */
  active: boolean
  /** This window started it. */
  owned: boolean
  /** This window may change the chat. */
  editable: boolean
  ownerWindowId: number | null
  /** Its last reply has ended, and the engine goes on by itself, towards the chat's goal: `abortChat` with this stops it. */
  pursuit?: string
}

/** The tabs of a window. */
export interface WindowChatTabs {
  rooms: {
    projectId: string
    memberSlug: string
    /** The chat that the room's tab shows. */
    browsingThreadId?: string
    position?: number
  }[]
  threads: {
    projectId: string
    threadId: string
    memberSlug?: string
    position?: number
    /** The engine chosen for a chat with a member that has no message yet. */
    engine?: EngineModels & { backend?: string }
  }[]
}

export interface UpdateStatus {
  enabled: boolean
  feedUrl: string
  status:
    | 'idle'
    | 'disabled'
    | 'unsupported'
    | 'checking'
    | 'available'
    | 'downloading'
    | 'downloaded'
    | 'installing'
    | 'error'
  currentVersion: string
  availableVersion: string | null
  downloadedVersion: string | null
  /** The line under the status. */
  error: string | null
  checkedAt: number | null
  downloadedAt: number | null
  /** Bytes. */
  progress?: { percent: number; transferred: number; total: number }
}
