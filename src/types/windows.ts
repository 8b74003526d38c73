import type { EngineModels } from '../lib/chat/engineModels'

/** Which window may change a chat: each chat has one editor, others show it. */
export interface ChatWindowState {
  threadId: string
  /** A turn is running. */
  active: boolean
  /** This window started the turn. */
  owned: boolean
  /** This window may change the chat. */
  editable: boolean
  ownerWindowId: number | null
  /** Set after a reply if the engine continues by itself towards the chat's goal: `abortChat` with this stops it. */
  pursuit?: string
}

export interface WindowChatTabs {
  rooms: {
    projectId: string
    memberSlug: string
    /** The chat shown in the room's tab. */
    browsingThreadId?: string
    position?: number
  }[]
  threads: {
    projectId: string
    threadId: string
    memberSlug?: string
    position?: number
    /** The engine chosen for a chat with a member that has no messages yet. */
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
  /** Shown below the status. */
  error: string | null
  checkedAt: number | null
  downloadedAt: number | null
  /** `transferred` and `total` are in bytes. */
  progress?: { percent: number; transferred: number; total: number }
}
