/** The Messages API, which Claude Code asks. */
import type { Content, Refusal } from './moves'
import { isOfPerson, type ModelService, piecesOf, type StreamEvent } from './service'

interface Block {
  type: string
  text?: string
  content?: unknown
}

interface Request {
  model: string
  messages: { role: string; content: string | Block[] }[]
}

const REFUSALS: Record<Refusal, [status: number, type: string, message: string]> = {
  overloaded: [529, 'overloaded_error', 'Overloaded'],
  'wrong key': [401, 'authentication_error', 'invalid x-api-key'],
}

export const messagesApi: ModelService = {
  path: '/v1/messages',

  read(request) {
    const { model, messages }: Request = JSON.parse(request)
    const blocks = messages
      .filter(({ role }) => role === 'user')
      .flatMap(({ content }) => (typeof content === 'string' ? [{ type: 'text', text: content }] : content))
    const asked = blocks.findLastIndex(({ type, text }) => type === 'text' && isOfPerson(text ?? ''))
    const results = blocks.slice(asked).filter(({ type }) => type === 'tool_result')
    return {
      model,
      message: blocks[asked]?.text ?? '',
      results: results.map(({ content }) =>
        typeof content === 'string' ? content : JSON.stringify(content),
      ),
    }
  },

  begin: model => [
    {
      type: 'message_start',
      message: {
        ...{ id: 'msg_1', type: 'message', role: 'assistant', model, content: [] },
        ...{ stop_reason: null, stop_sequence: null, usage: { input_tokens: 10, output_tokens: 1 } },
      },
    },
  ],

  write(content, index) {
    const [block, deltas] = blockOf(content)
    return [
      { type: 'content_block_start', index, content_block: block },
      ...deltas.map(delta => ({ type: 'content_block_delta', index, delta })),
      { type: 'content_block_stop', index },
    ]
  },

  end: contents => [
    {
      type: 'message_delta',
      delta: { stop_reason: contents.some(isCall) ? 'tool_use' : 'end_turn', stop_sequence: null },
      usage: { output_tokens: 5 },
    },
    { type: 'message_stop' },
  ],

  refuse(reason) {
    const [status, type, message] = REFUSALS[reason]
    return { status, body: { type: 'error', error: { type, message } } }
  },
}

const isCall = (content: Content) => 'calls' in content

/** A block as it begins, and what is added to it. */
function blockOf(content: Content): [block: StreamEvent, deltas: StreamEvent[]] {
  if ('says' in content)
    return [{ type: 'text', text: '' }, piecesOf(content.says).map(text => ({ type: 'text_delta', text }))]
  if ('thinks' in content)
    return [
      { type: 'thinking', thinking: '', signature: '' },
      [
        ...piecesOf(content.thinks).map(thinking => ({ type: 'thinking_delta', thinking })),
        { type: 'signature_delta', signature: 'c2lnbmVk' },
      ],
    ]
  return [
    { type: 'tool_use', id: `toolu_${crypto.randomUUID()}`, name: content.calls, input: {} },
    [{ type: 'input_json_delta', partial_json: JSON.stringify(content.with) }],
  ]
}
