export type VoiceRealtimeModel = 'gpt-live-1' | 'gpt-realtime-2.1-mini' | 'gpt-realtime' | 'gpt-realtime-2'

/** How voice and listening should work. Kept by the window. */
export interface VoiceSettings {
  model: VoiceRealtimeModel
  voice: string
  speed: number
  nightMic?: string
  nightWakeWords?: string[] | string
  ambientFastEngine?: string
  ambientPrivateMode?: boolean
  nightDeepEngine?: string
  nightDeepModels?: { claude?: string; codex?: string; nuvro?: string }
  nightDeepEffort?: string
  nightDeepCadenceSec?: number
  ambientPreset?: 'ambient' | 'night'
  ambientQuietMinutes?: number
  ambientSleepPlaylist?: string
  ambientMaxDelegatedJobs?: number
}

export interface VoiceCreditUsage {
  ok: boolean
  sessions: number
  credits: number
  reservedCredits: number
  /** Sessions whose cost isn't settled yet. */
  accountingIncompleteSessions: number
  latestAt: string | null
  /** Newest first. */
  recent: {
    id: string
    amount: number
    description: string
    createdAt: string
    model: string | null
    billingMode: string | null
    reserveCredits: number | null
    dailyCreditLimit: number | null
    dailyCreditsSpentBefore: number | null
    [detail: string]: unknown
  }[]
  error?: string
}

/** One event of a voice session for the log. */
export interface VoiceTelemetryPayload {
  kind: string
  activeProjectName?: string
  activeProjectPath?: string
  code?: string
  connected?: boolean
  eventType?: string
  message?: string
  microphoneStatus?: string
  model?: string
  recoveryAction?: string
  recoveryKind?: string
  responseStatus?: string
  runtimeStatus?: string
  severity?: 'info' | 'warn' | 'error'
  status?: string
  toolName?: string
  voice?: string
}

export interface VoiceTelemetrySummary {
  ok: boolean
  path: string
  /** How many events were asked for. */
  last: number
  schema: 'tarquen.voice_telemetry.v1' | (string & {})
  total: number
  errors: number
  firstEventAt: string | null
  lastEventAt: string | null
  byKind: Record<string, number>
  bySeverity: Record<string, number>
  byCode: Record<string, number>
  byEventType: Record<string, number>
  /** Newest first. */
  recentErrors: {
    at: string | null
    kind: string
    eventType: string | null
    code: string | null
    message: string | null
    recoveryKind: string | null
    source: string | null
    line: number | null
  }[]
  error?: string
}
