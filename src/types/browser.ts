/** The browser inside the window. */
export interface BrowserSurfaceState {
  tabs: BrowserTab[]
  activeTabId: number | null
  visible: boolean
  /** An engine is using it; `agentStep` says for what. */
  agentActive?: boolean
  agentStep?: string
  /** The link under the pointer. */
  hoverUrl?: string
  findOpen?: boolean
  /** Numbers that rise with each request: to focus the address, to open the find bar, to show or hide the chat. */
  urlFocusSeq?: number
  findSeq?: number
  chatToggleSeq?: number
  /** Rises when an address is copied. */
  copiedSeq?: number
  /** Rises when a link's tab finds no room. */
  noRoomSeq?: number
  canOpenTab?: boolean
  canReopenTab?: boolean
  /** Oldest first. */
  downloads?: BrowserDownloadItem[]
}

export interface BrowserTab {
  id: number
  url: string
  title: string
  canGoBack: boolean
  canGoForward: boolean
  loading: boolean
  crashed: boolean
  unresponsive?: boolean
  /** The browser engine's code. */
  loadError?: number | null
  failedWebUrl?: string
  zoomFactor?: number
  findText?: string
  findResult?: { matches: number; ordinal: number } | null
  audible?: boolean
  muted?: boolean
  /** Only on a tab with a project's whiteboard. */
  pindrellProjectId?: string
  pindrellBusinessId?: string
  pindrellWorkspaceId?: string
}

export interface BrowserDownloadItem {
  id: number
  fileName: string
  state: 'in_progress' | 'completed' | 'cancelled' | 'interrupted' | (string & {})
  receivedBytes: number
  /** 0 while unknown. */
  totalBytes: number
  canOpen: boolean
  folderName: string
}

export interface BrowserHistoryEntry {
  url: string
  title: string
  ts: number
}

export interface BrowserBookmark {
  url: string
  title: string
  ts: number
}

/** A page asks for something that the person must allow. */
export interface BrowserPermissionAsk {
  requestId: number
  /** The question is shown only on this tab. */
  tabId: number
  origin: string
  permission: string
}

/** An engine asks the person to sign in to a site. */
export interface BrowserLoginAsk {
  requestId: number
  tabId: number
  origin: string
  reason?: string
  retry?: boolean
}

/** Jobs on the web that the cloud hands to this computer. */
export interface MacBrowserJobsState {
  running: boolean
  /** This account isn't admitted yet. */
  unavailable: boolean
  job: { id: string; host: string } | null
}

/** A refusal holds only `ok` and `error`. */
export interface MacBrowserJobsSnapshot extends Partial<MacBrowserJobsState> {
  ok: boolean
  enabled?: boolean
  signedIn?: boolean
  error?: string
}
