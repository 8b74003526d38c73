import type { Escalation, StatusEvent } from '../../types'
import { isRecord } from '../base/json/json'

const IDENTIFIER = /^[a-z0-9][\w./:@+-]{0,255}$/i

/** Why a turn went to which stronger model. Only short identifiers pass: the rest could be anybody's words. */
export function normalizeEscalationMetadata(value: unknown): Escalation | undefined {
  if (!isRecord(value)) return undefined
  const identifier = (field: unknown) => (typeof field === 'string' && IDENTIFIER.test(field) ? field : '')
  return { reason: identifier(value.reason), to_model_spec: identifier(value.to_model_spec) }
}

export function escalationStatus(event: unknown): StatusEvent {
  const escalation = normalizeEscalationMetadata(event)
  const message = /quality/i.test(escalation?.reason ?? '')
    ? 'Double-checking this with a stronger model.'
    : 'Handing this to a stronger model to finish.'
  return { type: 'status', kind: 'escalation', message, escalation }
}
