/** The events of the data channel. The window's own are named `voice.…`. */
import { type Fields, firstText, listOf, recordOf, textOf } from '../../../lib/base/json/fields'
import { isRecord } from '../../../lib/base/json/json'
import { compactPlainText, oneLine } from '../../../lib/base/text/plainText'
import { LIVE_MODEL } from '../../../lib/voice/session/models'

export type VoiceEvent = Fields

export const SESSION_CLOSED = 'session.closed'
export const CLOSE_UNCONFIRMED = 'voice.session.finalization_unconfirmed'
export const TRANSPORT_DISCONNECTED = 'voice.transport.disconnected'

/** Tells the model how a task ended that outlasted its call. */
export function buildVoiceTaskResultEvent(
  command: string,
  result: string,
  model: string,
): VoiceEvent | undefined {
  const payload = compactPlainText(result, 280)
  if (!payload) return undefined
  if (model === LIVE_MODEL) {
    const content = `Task update for "${command.slice(0, 100)}": ${payload}`
    return { type: 'session.commentary.append', delegation_id: null, content }
  }
  const text = [
    'Nuvro background agent result is ready.',
    'Do not call run_agent_turn for this update.',
    'Speak one short sentence. Mention only whether it is done, failed, or needs the user.',
    'The full result is already in the Nuvro thread.',
    `Original voice command: ${command}`,
    '',
    `Tiny result payload: ${payload}`,
  ].join('\n')
  return {
    type: 'conversation.item.create',
    item: { type: 'message', role: 'user', content: [{ type: 'input_text', text }] },
  }
}

export function summarizeVoiceServerEvent(event: VoiceEvent): Fields {
  const compact = (text: unknown) => oneLine(textOf(text), 240)
  const [item, response] = [recordOf(event.item), recordOf(event.response)]
  const optional = {
    text: compact(firstText(event, ['delta', 'text', 'transcript']) || item.transcript),
    itemType: item.type,
    itemName: item.name,
    arguments: compact(item.arguments),
    responseStatus: response.status,
    output: response.output && listOf(response.output).slice(-8).map(labelOf),
    error: isRecord(event.error) && compact(event.error.message || JSON.stringify(event.error)),
  }
  return {
    at: Date.now(),
    type: event.type || 'unknown',
    ...Object.fromEntries(Object.entries(optional).filter(([, value]) => value)),
  }
}

const labelOf = (entry: unknown): string =>
  (isRecord(entry) && [entry.type, entry.name].filter(Boolean).join(':')) || typeof entry
