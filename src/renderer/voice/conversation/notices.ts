/** A failure of voice in words for the person, with the one thing that most likely mends it. */
import type { VoiceError } from '../session/connectErrors'

export interface Remedy {
  action:
    | 'request'
    | 'check'
    | 'open_system_settings'
    | 'refresh_session'
    | 'add_credits'
    | 'open_voice_settings'
    | 'check_closed'
  label: string
}

export interface VoiceNotice {
  title: string
  detail: string
  remedies: readonly Remedy[]
}

const LABELS = {
  refresh_session: 'Refresh',
  add_credits: 'Add credits',
  open_voice_settings: 'Voice settings',
}

/** The first row that fits the text "code: message" counts. */
const KINDS = [
  {
    kind: 'auth',
    matches: /\b40[13]\b|auth|bearer|sign in|signed out|invalid token/i,
    title: 'Voice needs sign-in',
    detail: 'Refresh, then try again.',
    action: 'refresh_session',
  },
  {
    kind: 'credits',
    matches:
      /\b402\b|realtime_daily_credit_limit_exceeded|insufficient.*credit|voice credit|daily limit|upgrade plan/i,
    title: 'Voice needs credits',
    detail: 'Add credits or wait for reset.',
    action: 'add_credits',
  },
  {
    kind: 'mic',
    matches: /^(permission_denied|device_unavailable|insecure_context)\b/,
    title: 'Microphone is blocked',
    detail: 'Allow microphone access in macOS.',
    action: 'open_voice_settings',
  },
  {
    kind: 'unsupported',
    matches: /^unsupported_browser\b|rtcpeerconnection|mediadevices|unsupported browser/i,
    title: 'Voice runtime unavailable',
    detail: 'Refresh or update Nuvro.',
    action: 'refresh_session',
  },
  {
    kind: 'network',
    matches:
      /^media_timeout\b|failed to establish realtime|realtime upstream|network|timed out|cors|webrtc session/i,
    title: 'Voice session failed',
    detail: 'Refresh, then try again.',
    action: 'refresh_session',
  },
] as const

export function describeVoiceError({ code, message }: VoiceError) {
  const raw = [code, message].filter(Boolean).join(': ') || 'Voice failed to connect.'
  const { kind, title, detail, action } =
    KINDS.find(({ matches }) => matches.test(raw)) ??
    ({
      kind: 'unknown',
      title: 'Voice failed',
      detail: raw.slice(0, 160),
      action: 'open_voice_settings',
    } as const)
  return { kind, title, detail, action, raw, remedies: [{ action, label: LABELS[action] }] }
}

export const NOT_CLOSED: VoiceNotice = {
  title: 'The last conversation may still be open',
  detail: 'A new one can be refused until it has closed.',
  remedies: [{ action: 'check_closed', label: 'Check again' }],
}
