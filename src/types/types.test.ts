import { expect, test } from 'vitest'
import type { ChatEventEnvelope, TarquenEvent, VoiceDesktopActionPayload } from '.'

// The compiler does the testing here: each form must be told apart by its `type`, also the two without one.
function wordsOf(event: TarquenEvent): string {
  if (event.type === undefined) return 'chunk' in event ? event.chunk : `(${event.status})`
  if (event.type === 'text_delta') return event.content
  if (event.type === 'tool_results') return event.results.map(result => result.content).join()
  if (event.type === 'system_init') return `session ${event.session_id}`
  return ''
}

function heard(envelope: ChatEventEnvelope): string {
  switch (envelope.type) {
    case 'data':
      return wordsOf(envelope.data)
    case 'error':
      return envelope.error
    case 'thread-message':
      return `${envelope.thread.title}: ${envelope.message.text}`
    case 'codex-goal-status':
      return envelope.data.objective
    default:
      return envelope.type
  }
}

test('what a window hears is told apart by its type', () => {
  const requestId = 'r1'
  const turn: ChatEventEnvelope[] = [
    { type: 'data', requestId, data: { type: 'system_init', session_id: 's1', acp: true } },
    { type: 'data', requestId, data: { type: 'text_delta', content: 'Hello', index: 0 } },
    { type: 'data', requestId, data: { chunk: ' there' } },
    { type: 'data', requestId, data: { status: 'still working' } },
    { type: 'codex-goal-status', threadId: 't1', data: { threadId: 'c1', objective: 'ship', status: 'new' } },
    { type: 'end', requestId },
  ]
  expect(turn.map(heard)).toEqual(['session s1', 'Hello', ' there', '(still working)', 'ship', 'end'])
})

test('a record that lacks what its kind needs does not compile', () => {
  // @ts-expect-error A turn's end names the turn.
  const end: ChatEventEnvelope = { type: 'end' }
  // @ts-expect-error Replacing text by name needs the field's name.
  const edit: VoiceDesktopActionPayload = { kind: 'set_browser_named_field_text', text: 'x' }
  expect([end, edit]).toHaveLength(2)
})
