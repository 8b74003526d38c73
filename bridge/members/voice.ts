import type {
  Result,
  VoiceCreditUsage,
  VoiceDesktopActionPayload,
  VoiceDesktopActionResult,
  VoiceTelemetryPayload,
  VoiceTelemetrySummary,
} from '../../src/types'
import { bareRequest, request } from '../kinds'

/** Talking with the application: the live session, its costs, and the actions that it asks for. */
export const voice = {
  /** Returns the other side's session description. */
  createVoiceSession: request<{ sdp: string; session: Record<string, unknown> }, string>(),
  checkVoiceFinalization: request<{ sinceMs?: number }, { ok: true; open: number } | { ok: false }>()
    .on('tarquen:voice-finalization-check')
    .orEmpty(),
  getVoiceCreditUsage: bareRequest<VoiceCreditUsage>(),
  logVoiceTelemetry: request<
    VoiceTelemetryPayload,
    Result<{ path?: string; event?: Record<string, unknown> }>
  >(),
  getVoiceTelemetrySummary: request<{ last?: number } | undefined, VoiceTelemetrySummary>(),
  runVoiceDesktopAction: request<VoiceDesktopActionPayload, VoiceDesktopActionResult>().on(
    'tarquen:voice-desktop-action',
  ),
}
