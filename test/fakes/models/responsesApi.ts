/** The Responses API, which Codex asks. */
import type { Content, Refusal } from './moves'
import { isOfPerson, type ModelService, piecesOf, type StreamEvent } from './service'

interface Item {
  type: string
  role?: string
  content?: { text?: string }[]
  output?: unknown
}

interface Request {
  model: string
  input: Item[]
}

const REFUSALS: Record<Refusal, [status: number, code: string, message: string]> = {
  overloaded: [503, 'server_is_overloaded', 'Our servers are currently overloaded. Please try again later.'],
  'wrong key': [401, 'invalid_api_key', 'Incorrect API key provided'],
}

export const responsesApi: ModelService = {
  path: '/v1/responses',

  read(request) {
    const { model, input }: Request = JSON.parse(request)
    const texts = input.map(({ role, content }) =>
      role === 'user' ? (content ?? []).map(({ text = '' }) => text).join('') : '',
    )
    const asked = texts.findLastIndex(text => text && isOfPerson(text))
    const results = input.slice(asked).filter(({ type }) => type.endsWith('_call_output'))
    return {
      model,
      message: texts[asked] ?? '',
      results: results.map(({ output }) => (typeof output === 'string' ? output : JSON.stringify(output))),
    }
  },

  begin: () => [{ type: 'response.created', response: { id: 'resp_1' } }],

  write(content, output_index) {
    const [item, deltas] = itemOf(content)
    return [
      { type: 'response.output_item.added', output_index, item: { ...item, content: [], summary: [] } },
      ...deltas.map(delta => ({ output_index, item_id: item.id, ...delta })),
      { type: 'response.output_item.done', output_index, item },
    ]
  },

  end: () => [
    {
      type: 'response.completed',
      response: { id: 'resp_1', usage: { input_tokens: 10, output_tokens: 5, total_tokens: 15 } },
    },
  ],

  refuse(reason) {
    const [status, code, message] = REFUSALS[reason]
    return { status, body: { error: { code, message, type: code } } }
  },
}

/** An item as it is in the end, and how it came about. */
function itemOf(content: Content): [item: StreamEvent, deltas: StreamEvent[]] {
  const id = crypto.randomUUID()
  if ('says' in content)
    return [
      { type: 'message', id, role: 'assistant', content: [{ type: 'output_text', text: content.says }] },
      piecesOf(content.says).map(delta => ({ type: 'response.output_text.delta', content_index: 0, delta })),
    ]
  if ('thinks' in content)
    return [
      { type: 'reasoning', id, summary: [{ type: 'summary_text', text: content.thinks }] },
      [
        { type: 'response.reasoning_summary_part.added', summary_index: 0 },
        ...piecesOf(content.thinks).map(delta => ({
          type: 'response.reasoning_summary_text.delta',
          summary_index: 0,
          delta,
        })),
      ],
    ]
  const call = { id, call_id: `call_${id}`, name: content.calls }
  const { with: input } = content
  return typeof input === 'string'
    ? [{ type: 'custom_tool_call', ...call, input }, []]
    : [{ type: 'function_call', ...call, arguments: JSON.stringify(input) }, []]
}
