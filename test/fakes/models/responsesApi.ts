/** The Responses API, which Codex asks. */
import type { Content, Refusal } from './moves'
import { type ModelService, piecesOf, type StreamEvent, type Told, textOf } from './service'

interface Request {
  model: string
  input: Item[]
}

interface Item {
  type: string
  role?: string
  content?: { text?: string }[]
  output?: unknown
}

const REFUSALS: Record<Refusal, [status: number, code: string, message: string]> = {
  overloaded: [503, 'server_is_overloaded', 'Our servers are currently overloaded. Please try again later.'],
  'wrong key': [401, 'invalid_api_key', 'Incorrect API key provided'],
}

export const responsesApi: ModelService = {
  path: '/v1/responses',

  read(request) {
    const { model, input }: Request = JSON.parse(request)
    const history = input.flatMap(({ type, role, content = [], output }): Told[] => {
      if (role === 'user') return content.map(({ text = '' }) => ({ by: 'person', text }))
      return type.endsWith('_call_output') ? [{ by: 'tool', text: textOf(output) }] : []
    })
    return { model, history }
  },

  begin: () => [{ type: 'response.created', response: { id: 'resp_1' } }],

  write(content, output_index) {
    const [item, deltas] = itemOf(content)
    return [
      { type: 'response.output_item.added', output_index, item: { ...item, content: [], summary: [] } },
      ...deltas.map(delta => ({ ...delta, item_id: item.id, output_index })),
      { type: 'response.output_item.done', output_index, item },
    ]
  },

  end() {
    const usage = { input_tokens: 10, output_tokens: 5, total_tokens: 15 }
    return [{ type: 'response.completed', response: { id: 'resp_1', usage } }]
  },

  refuse(reason) {
    const [status, code, message] = REFUSALS[reason]
    return { status, body: { error: { type: code, code, message } } }
  },
}

/** An item as it is in the end, and how it came about. */
function itemOf(content: Content): [item: StreamEvent, deltas: StreamEvent[]] {
  const id = crypto.randomUUID()
  if ('says' in content) {
    const text = { type: 'output_text', text: content.says }
    const type = 'response.output_text.delta'
    const deltas = piecesOf(content.says).map(delta => ({ type, content_index: 0, delta }))
    return [{ type: 'message', id, role: 'assistant', content: [text] }, deltas]
  }
  if ('thinks' in content) {
    const summary = [{ type: 'summary_text', text: content.thinks }]
    const type = 'response.reasoning_summary_text.delta'
    const deltas = piecesOf(content.thinks).map(delta => ({ type, summary_index: 0, delta }))
    const part = { type: 'response.reasoning_summary_part.added', summary_index: 0 }
    return [{ type: 'reasoning', id, summary }, [part, ...deltas]]
  }
  const call = { id, call_id: `call_${id}`, name: content.calls }
  return typeof content.with === 'string'
    ? [{ type: 'custom_tool_call', ...call, input: content.with }, []]
    : [{ type: 'function_call', ...call, arguments: textOf(content.with) }, []]
}
