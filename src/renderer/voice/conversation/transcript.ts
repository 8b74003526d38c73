/** Makes chat messages of what both sides say. The words come in pieces, and those of the live model out of order. */
import { firstText, numberOf, textOf } from '../../../lib/base/json/fields'
import type { Message, VoiceTranscript } from '../../../types'
import type { VoiceEvent } from '../session/events'

type Role = 'user' | 'assistant'
type Fragment = VoiceTranscript['fragments'][number]

interface Utterance {
  id: string
  role: Role
  createdAt: number
  fragments: Fragment[]
  /** For realtime models, what a piece belongs to. The live model tells the time instead. */
  key?: string
  span?: { start: number; end: number }
}

const SPEAKERS = new Map<unknown, Role>([
  ['session.input_transcript.delta', 'user'],
  ['session.output_transcript.delta', 'assistant'],
  ['conversation.item.input_audio_transcription.completed', 'user'],
  ['response.audio_transcript.delta', 'assistant'],
  ['response.output_audio_transcript.delta', 'assistant'],
  ['response.audio_transcript.done', 'assistant'],
  ['response.output_audio_transcript.done', 'assistant'],
])

/** A longer pause begins a new message. */
const TOLERANCE_MS = { user: 1500, assistant: 3000 }

/** The returned function answers the message that an event has begun or changed. */
export function createVoiceTranscriptMerger(sessionId: string): (event: VoiceEvent) => Message | null {
  const utterances: Utterance[] = []
  const seen = new Set<string>()

  function continues(utterance: Utterance, role: Role, { startMs, endMs }: Fragment): boolean {
    const { span } = utterance
    if (utterance.role !== role) return false
    if (startMs === undefined) return utterance === utterances.at(-1)
    const tolerance = TOLERANCE_MS[role]
    if (!span || startMs > span.end + tolerance || (endMs ?? startMs) < span.start - tolerance) return false
    const cameBetween = (other: Utterance) =>
      other.role === 'user' && other.span && other.span.end > span.end && other.span.end <= startMs
    return role === 'user' || !utterances.some(cameBetween)
  }

  function begin(role: Role, key?: string): Utterance {
    const id = `voice_${sessionId}_${utterances.length + 1}`
    const utterance = { id, role, key, createdAt: Date.now(), fragments: [] }
    utterances.push(utterance)
    return utterance
  }

  return event => {
    const type = textOf(event.type)
    const role = SPEAKERS.get(type)
    const delta = typeof event.delta === 'string' ? event.delta : textOf(event.transcript)
    const eventId = textOf(event.event_id) || undefined
    if (!role || !delta || (eventId && seen.has(eventId))) return null
    if (eventId) seen.add(eventId)

    const [startMs, endMs] = [event.start_ms, event.end_ms].map(time => numberOf(time) ?? undefined)
    const fragment = { delta, startMs, endMs, eventId }
    const key = type.startsWith('session.')
      ? undefined
      : `${role}:${firstText(event, ['item_id', 'response_id']) || 'current'}`
    const utterance =
      utterances.findLast(known => (key ? known.key === key : continues(known, role, fragment))) ??
      begin(role, key)

    const isWhole = !type.endsWith('.delta')
    const fragments = [...(isWhole ? [] : utterance.fragments), fragment]
    utterance.fragments = fragments.sort((a, b) => (a.startMs ?? 0) - (b.startMs ?? 0))
    if (startMs !== undefined && endMs !== undefined) {
      const { start, end } = (!isWhole && utterance.span) || { start: startMs, end: endMs }
      utterance.span = { start: Math.min(start, startMs), end: Math.max(end, endMs) }
    }
    return {
      id: utterance.id,
      role,
      origin: 'voice',
      text: fragments.map(({ delta }) => delta).join(''),
      createdAt: utterance.createdAt,
      statusLabel: 'Spoken',
      meta: { voiceTranscript: { sessionId, fragments: [...fragments] } },
    }
  }
}
