/** The Messages API, which Claude Code asks. */
import type { Content, Refusal } from './moves'
import { type ModelService, piecesOf, type StreamEvent, type Told, textOf } from './service'

interface Request {
  model: string
  messages: { role: string; content: string | Block[] }[]
  tools?: unknown[]
}

interface Block {
  type: string
  text?: string
  content?: unknown
}

const REFUSALS: Record<Refusal, [status: number, type: string, message: string]> = {
  overloaded: [529, 'overloaded_error', 'Overloaded'],
  'wrong key': [401, 'authentication_error', 'invalid x-api-key'],
}

export const messagesApi: ModelService = {
  path: '/v1/messages',

  read(request) {
    const { model, messages, tools = [] }: Request = JSON.parse(request)
    const history = messages
      .filter(({ role }) => role === 'user')
      .flatMap(({ content }) => (typeof content === 'string' ? [{ type: 'text', text: content }] : content))
      .map(
        ({ type, text, content }): Told =>
          type === 'tool_result' ? { by: 'tool', text: textOf(content) } : { by: 'person', text: text ?? '' },
      )
    // Claude Code has its chats named whenever it finds the time, and offers no tools for that.
    return { model, history, isForTitle: tools.length === 0 }
  },

  begin(model) {
    const usage = { input_tokens: 10, output_tokens: 1 }
    // Claude Code merges answers that share an id.
    const message = {
      id: `msg_${crypto.randomUUID()}`,
      type: 'message',
      role: 'assistant',
      model,
      content: [],
      usage,
    }
    return [{ type: 'message_start', message: { ...message, stop_reason: null, stop_sequence: null } }]
  },

  write(content, index) {
    const [content_block, deltas] = blockOf(content)
    return [
      { type: 'content_block_start', index, content_block },
      ...deltas.map(delta => ({ type: 'content_block_delta', index, delta })),
      { type: 'content_block_stop', index },
    ]
  },

  end(contents) {
    const stop_reason = contents.some(content => 'calls' in content) ? 'tool_use' : 'end_turn'
    const delta = { stop_reason, stop_sequence: null }
    return [{ type: 'message_delta', delta, usage: { output_tokens: 5 } }, { type: 'message_stop' }]
  },

  refuse(reason) {
    const [status, type, message] = REFUSALS[reason]
    return { status, body: { type: 'error', error: { type, message } } }
  },
}

/** A block as it begins, and what is added to it. */
function blockOf(content: Content): [block: StreamEvent, deltas: StreamEvent[]] {
  if ('says' in content) {
    const deltas = piecesOf(content.says).map(text => ({ type: 'text_delta', text }))
    return [{ type: 'text', text: '' }, deltas]
  }
  if ('thinks' in content) {
    const deltas = piecesOf(content.thinks).map(thinking => ({ type: 'thinking_delta', thinking }))
    const signature = { type: 'signature_delta', signature: 'c2lnbmVk' }
    return [{ type: 'thinking', thinking: '', signature: '' }, [...deltas, signature]]
  }
  const call = { type: 'tool_use', id: `toolu_${crypto.randomUUID()}`, name: content.calls, input: {} }
  return [call, [{ type: 'input_json_delta', partial_json: textOf(content.with) }]]
}
