/** Why voice can't hear, and what the person can do about it. */
import { messageOf } from '../../../lib/base/errors'
import { recordOf, textOf } from '../../../lib/base/json/fields'
import { LISTED_AS } from '../../../lib/security/privacyPanes'
import type { VoiceError } from '../session/connectErrors'
import type { Remedy, VoiceNotice } from './notices'

export interface MicrophoneStatus {
  status: 'ready' | 'prompt' | 'denied' | 'no_device' | 'busy' | 'unsupported' | 'error'
  raw?: string
}

const FAILURES = [
  ['denied', /^(NotAllowed|PermissionDenied|Security)Error$/i, /denied|permission/i],
  ['no_device', /^(Devices)?NotFoundError$/i, /not.*found|no.*(device|microphone)/i],
  ['busy', /^(NotReadable|TrackStart|Abort)Error$/i, /busy|in use|could not start/i],
  ['unsupported', /^(Type|NotSupported)Error$/i, /insecure|unsupported|media devices/i],
] as const

const STATUS_OF_CODE: Record<string, MicrophoneStatus['status']> = {
  permission_denied: 'denied',
  device_unavailable: 'no_device',
  insecure_context: 'unsupported',
}

const ENABLE: Remedy = { action: 'request', label: 'Enable microphone' }
const CHECK: Remedy = { action: 'check', label: 'Check again' }
const SETTINGS: Remedy = { action: 'open_system_settings', label: 'Open macOS settings' }
const REFRESH: Remedy = { action: 'refresh_session', label: 'Refresh' }

const RECOVERIES = {
  prompt: ['Microphone off', '', ENABLE, CHECK],
  denied: ['Microphone access is blocked', `Allow Nuvro in macOS settings. ${LISTED_AS}`, SETTINGS, CHECK],
  no_device: ['No microphone found', 'Connect a microphone.', CHECK, SETTINGS],
  busy: ['Microphone is busy', 'Close the app using it.', CHECK, SETTINGS],
  unsupported: ['Voice cannot use this window', 'Refresh or update Nuvro.', REFRESH, CHECK],
  error: ['Microphone is not ready', 'Enable the microphone.', ENABLE, SETTINGS],
} as const

/** Asks the person only with `request`. */
export async function probeMicrophoneStatus({ request = false } = {}): Promise<MicrophoneStatus> {
  const { mediaDevices, permissions } = navigator
  if (!mediaDevices?.getUserMedia)
    return { status: 'unsupported', raw: 'This window cannot ask for a microphone.' }
  if (request)
    return mediaDevices.getUserMedia({ audio: true }).then(stream => {
      for (const track of stream.getTracks()) track.stop()
      return { status: 'ready' }
    }, describeMicrophoneError)

  const permission = await permissions?.query({ name: 'microphone' }).catch(() => undefined)
  if (permission?.state === 'denied') return { status: 'denied', raw: 'Microphone permission is denied.' }
  if (permission?.state === 'prompt')
    return { status: 'prompt', raw: 'Microphone permission has not been requested yet.' }
  const devices = await mediaDevices.enumerateDevices().catch(() => [])
  const inputs = devices.filter(({ kind }) => kind === 'audioinput')
  if (devices.length > 0 && inputs.length === 0)
    return { status: 'no_device', raw: 'No audioinput device is visible.' }
  // Devices have labels only once access was granted.
  return inputs.some(({ label }) => label)
    ? { status: 'ready' }
    : { status: 'prompt', raw: 'Microphone access has not been confirmed.' }
}

export function describeMicrophoneError(error: unknown): MicrophoneStatus {
  const [name, message] = [textOf(recordOf(error).name), messageOf(error)]
  const raw = [name, message].filter(Boolean).join(': ') || 'Microphone permission failed.'
  const [status] = FAILURES.find(([, names, words]) => names.test(name) || words.test(message)) ?? []
  return status ? { status, raw } : { status: 'error', raw: raw.slice(0, 180) }
}

export function describeMicrophoneCodeError({ code = '', message }: VoiceError): MicrophoneStatus {
  const raw = [code, message].filter(Boolean).join(': ') || 'Microphone is not ready.'
  const [status, described] = [STATUS_OF_CODE[code], describeMicrophoneError(raw)]
  // A microphone in use by another program has the same code as a missing one.
  return status && described.status !== 'busy' ? { status, raw } : described
}

export function describeMicrophoneRecovery({ status, raw }: MicrophoneStatus): VoiceNotice | undefined {
  if (status === 'ready') return undefined
  const [title, detail, ...remedies] = RECOVERIES[status]
  return { title, detail: (status === 'error' && raw?.slice(0, 150)) || detail, remedies }
}
