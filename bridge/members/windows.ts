import type {
  ActionIntentTicket,
  AutonomyPolicyScope,
  ChatWindowState,
  InterfacePayload,
  InterfaceSetAnswer,
  Outcome,
  Result,
  UpdateStatus,
  WindowChatTabs,
  WorkerAsked,
} from '../../src/types'
import { bareRequest, event, request } from '../kinds'

/** Windows, the look of the application, its updates, system permissions and the pages' reports about themselves. */
export const windows = {
  newWindow: request<{ projectId?: string; threadId?: string } | undefined, Result<{ windowId?: number }>>(),
  /** Opens the menu at this position in the page. The answer comes when the menu has closed. */
  showApplicationMenu: request<{ x: number; y: number; fromKeyboard: boolean }, void>(),
  setWindowContext: request<
    {
      projectId: string
      threadId: string
      title: string
      chatScreen?: boolean
      view?: string
      dock?: string | null
    },
    boolean
  >(),

  /**
   * For something that all windows are told and only one should do. Returns true only to the first window that asks.
   */
  takeOnce: request<{ key: string }, boolean>().args('key'),

  // Which window may change a chat, and which chats a window has open.
  getWindowDraftOwner: bareRequest<string | null>(),
  getWindowChatTabs: bareRequest<WindowChatTabs | null>(),
  saveWindowChatTabs: request<WindowChatTabs, boolean>(),
  getChatWindowState: request<
    { threadId?: string; requestId?: string; resume?: boolean; pane?: 'split' },
    ChatWindowState
  >(),
  releaseChatWindow: request<{ threadId: string; pane?: 'split' }, boolean>(),
  onChatWindowState: event<ChatWindowState>(),

  copyText: request<{ text: string }, boolean>().args('text'),

  // The look of the application.
  setThemePreference: request<
    { preference: 'system' | 'light' | 'dark' },
    Result<{ preference?: 'system' | 'light' | 'dark' }>
  >().args('preference'),
  interfaceGet: bareRequest<InterfacePayload>(),
  interfaceSet: request<
    [patch: Record<string, unknown>, options?: { engine?: string }],
    InterfaceSetAnswer
  >().pair(),
  interfaceReset: request<
    { engine?: string; to?: 'default' | 'previous' } | undefined,
    Outcome<InterfacePayload>
  >(),
  onInterfaceChanged: event<InterfacePayload>(),

  // Updates of the application itself.
  getUpdateStatus: bareRequest<UpdateStatus>(),
  checkForUpdates: bareRequest<UpdateStatus>(),
  installUpdate: bareRequest<Result>(),
  onUpdateEvent: event<UpdateStatus>(),

  // System permissions, and the person's permission for a single action.
  openMicrophonePermissions: bareRequest<Result>().on('tarquen:microphone-open-permissions'),
  openIMessagePermissions: bareRequest<Result>().on('tarquen:imessage-open-permissions'),
  triggerIMessagePermission: bareRequest<Result<{ status?: unknown }>>().on(
    'tarquen:imessage-trigger-permission',
  ),
  openFullDiskAccess: bareRequest<Result>(),
  dismissPermissionMoment: bareRequest<{ ok: boolean }>().on('tarquen:permission-moment-dismiss'),
  createActionIntentTicket: request<
    { kind: string; scope?: AutonomyPolicyScope; heard?: string } & WorkerAsked,
    ActionIntentTicket
  >(),

  // Measurements that only a page can make. Pages ignore the answers.
  recordInputLatency: request<{ firstFrameMs: number; frameGapMs: number }, boolean>().on(
    'tarquen:input-latency',
  ),
  reportViewError: request<{ view: string; count: 1; cause?: 'load' | 'render' }, Result>(),
  recordTeamChatStartupTelemetry: request<
    {
      ok?: boolean
      totalMs?: number
      stageMs?: Record<string, number | null>
      failedStage?: string
      threadCount?: number
      rosterCount?: number
      cacheHits?: number
      feedTruncated?: boolean
      viewMounted?: boolean
      visibilityState?: string
      rosterRequested?: boolean
      rosterAttempts?: number
      rosterOutcome?: string
      snapshotTimedOut?: boolean
    },
    Result
  >().on('tarquen:team-chat-startup-telemetry'),
  recordDovuvuruParkedTelemetry: request<
    {
      kind: string
      waitedMs?: number
      dispatchKind?: string
      source?: string
      inFlight?: number
      ok?: boolean
      durationSeconds?: number
    },
    Result
  >().on('tarquen:dovuvuru-parked-telemetry'),
}
