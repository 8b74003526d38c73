import { codeOf, messageOf } from '../../../lib/base/errors'
import { recordOf } from '../../../lib/base/json/fields'

export interface VoiceError {
  message: string
  /** The error's class, if known. */
  code?: string
}

/** Only `network_error` is worth a second try. */
export function classifyVoiceConnectError(error: unknown): string {
  const { name } = recordOf(error)
  const says = (words: RegExp) => words.test(messageOf(error).toLowerCase())
  if (codeOf(error)) return codeOf(error)
  if (name === 'AbortError') return 'aborted'
  if (name === 'NotAllowedError')
    return says(/secure context|https/) ? 'insecure_context' : 'permission_denied'
  if (name === 'NotFoundError' || name === 'NotReadableError' || name === 'OverconstrainedError')
    return 'device_unavailable'
  if (name === 'NotSupportedError') return 'unsupported_browser'
  if (says(/secure context|https or localhost/)) return 'insecure_context'
  if (says(/mediadevices|rtcpeerconnection support/)) return 'unsupported_browser'
  if (says(/timed out/)) return 'media_timeout'
  const isUnreachable =
    says(/failed to establish realtime webrtc session|failed to fetch realtime client secret/) ||
    (name === 'TypeError' && says(/failed to fetch/))
  return isUnreachable ? 'network_error' : 'unknown'
}

export function voiceErrorOf(error: unknown): VoiceError {
  const code = classifyVoiceConnectError(error)
  return { message: messageOf(error), ...(code !== 'unknown' && { code }) }
}
