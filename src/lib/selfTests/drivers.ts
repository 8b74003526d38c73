/** Each self-test's driver, and its time limit in milliseconds unless `…_SMOKE_TIMEOUT_MS` sets another. */
import type { SelfTestName } from '../application/startup/selfTest'
import type { Driver } from './frame/driver'

export interface DriverRow {
  timeoutMs: number
  load(): Promise<Driver>
  /** For a test whose page may never finish loading. */
  startsEarly?: true
}

const row = (timeoutMs: number, load: DriverRow['load']): DriverRow => ({ timeoutMs, load })

/** Without the keychain guard, which runs before there is a window. */
export const drivers: Record<Exclude<SelfTestName, 'KEYCHAIN_GUARD'>, DriverRow> = {
  // Chats
  STOP_CONTROL: row(45_000, async () => (await import('./stopControl/stopControl')).runStopControlSmoke),
  AGENT_ACTIVITY: row(
    45_000,
    async () => (await import('./agentActivity/agentActivity')).runAgentActivitySmoke,
  ),
  BUSY_STATE: row(45_000, async () => (await import('./busyState/busyState')).runBusyStateSmoke),
  COMPOSER_FOCUS: row(
    35_000,
    async () => (await import('./composerFocus/composerFocus')).runComposerFocusSmoke,
  ),
  REFRESH_INTERRUPTED: row(
    45_000,
    async () => (await import('./refreshInterrupted/refreshInterrupted')).runRefreshInterruptedSmoke,
  ),
  RECEIPT_ACTION: row(
    90_000,
    async () => (await import('./receiptAction/receiptAction')).runReceiptActionSmoke,
  ),
  LOCAL_CLAUDE_RESUME: row(
    40_000,
    async () => (await import('./localClaudeResume/localClaudeResume')).runLocalClaudeResumeSmoke,
  ),
  CONTEXT_ROUTER: row(
    45_000,
    async () => (await import('./contextRouter/contextRouter')).runContextRouterSmoke,
  ),
  WORKING_DIRECTORY: row(
    40_000,
    async () => (await import('./workingDirectory/workingDirectory')).runWorkingDirectorySmoke,
  ),

  // Voice and the cloud engine
  VOICE: row(45_000, async () => (await import('./voice/voice')).runVoiceSmoke),
  VOICE_LAYOUT: row(30_000, async () => (await import('./voiceLayout/voiceLayout')).runVoiceLayoutSmoke),
  VOICE_RESUMABLE_RECEIPT: row(
    35_000,
    async () => (await import('./voiceResumableReceipt/voiceResumableReceipt')).runVoiceResumableReceiptSmoke,
  ),
  VOICE_SETTINGS: row(
    30_000,
    async () => (await import('./voiceSettings/voiceSettings')).runVoiceSettingsSmoke,
  ),
  NUVRO2_DESKTOP_CONTRACT: row(
    180_000,
    async () => (await import('./cloudEngineContract/cloudEngineContract')).runNuvro2DesktopContractSmoke,
  ),
  NUVRO2_DESKTOP_UI_CONTRACT: row(
    280_000,
    async () => (await import('./cloudEngineContract/cloudEngineContract')).runNuvro2DesktopUiContractSmoke,
  ),

  // Screens
  TASTE_VALIDATOR: row(
    35_000,
    async () => (await import('./tasteValidator/tasteValidator')).runTasteValidatorSmoke,
  ),
  SECTION_LOADING: row(
    50_000,
    async () => (await import('./sectionLoading/sectionLoading')).runSectionLoadingSmoke,
  ),
  TASK_REF_POPULATED: row(
    35_000,
    async () => (await import('./taskReference/taskReference')).runTaskRefPopulatedSmoke,
  ),
  TASK_REVIEW_CAPABILITY: row(
    40_000,
    async () => (await import('./taskReview/taskReview')).runTaskReviewCapabilitySmoke,
  ),
  THREAD_HISTORY: row(
    35_000,
    async () => (await import('./threadHistory/threadHistory')).runThreadHistorySmoke,
  ),
  LIFE_APPS_REAL_SURFACE: {
    ...row(60_000, async () => (await import('./lifeApps/lifeApps')).runLifeAppsRealSurfaceSmoke),
    startsEarly: true,
  },

  // The team hub
  TEAM_HUB_COMMAND: {
    ...row(100_000, async () => (await import('./teamHubCommand/teamHubCommand')).runTeamHubCommandSmoke),
    startsEarly: true,
  },
  TEAM_HUB_REAL_SURFACE: {
    ...row(
      60_000,
      async () => (await import('./teamHubRealSurface/teamHubRealSurface')).runTeamHubRealSurfaceSmoke,
    ),
    startsEarly: true,
  },
}
