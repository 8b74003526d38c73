/** The events of one run as chat events. */
import type { TarquenEvent } from '../../../../types'
import { type Fields, firstText, listOf, recordOf, textOf } from '../../../base/json/fields'

const LONGEST_TOOL_RESULT = 2000

const TOOL_NAMES = new Map(
  Object.entries({
    read: 'Read',
    write: 'Write',
    edit: 'Edit',
    grep: 'Grep',
    glob: 'Glob',
    shell: 'Bash',
    bash: 'Bash',
  }),
)

export function createRunEvents() {
  const calls = new Set<string>()
  /** Calls without an id of their own end in the order in which they began. */
  const openUnnamed: string[] = []
  let text = ''

  function idOf(event: Fields): string {
    const named = firstText(event, ['call_id', 'id'])
    if (named) return named
    const next = `cursor_${calls.size}`
    if (event.status !== 'running') return openUnnamed.shift() ?? next
    openUnnamed.push(next)
    return next
  }

  function translate(value: unknown): TarquenEvent[] {
    const event = recordOf(value)
    if (event.type === 'tool_call') {
      const id = idOf(event)
      calls.add(id)
      return [normalizeCursorToolCall(event, id)]
    }
    if (event.type === 'thinking' && event.text)
      return [{ type: 'thinking_delta', content: textOf(event.text), index: 0 }]
    const content = event.type === 'assistant' ? cursorTextFromMessage(event) : ''
    text += content
    return content ? [{ type: 'text_delta', content, index: 0 }] : []
  }

  return { translate, soFar: () => ({ text, toolCount: calls.size }) }
}

function normalizeCursorToolCall({ name, args, status, result = {} }: Fields, id: string): TarquenEvent {
  if (status === 'running') {
    const own = textOf(name) || 'cursor_tool'
    const given = recordOf(args)
    const input = { ...given, file_path: given.path || given.file_path || '', command: given.command || '' }
    return {
      type: 'assistant_blocks',
      blocks: [{ type: 'tool_use', tool: TOOL_NAMES.get(own) ?? own, input, id }],
    }
  }
  const content = JSON.stringify(result).slice(0, LONGEST_TOOL_RESULT)
  const failed = status === 'error' && { is_error: true }
  return { type: 'tool_results', results: [{ type: 'tool_result', tool_use_id: id, content, ...failed }] }
}

const cursorTextFromMessage = ({ message }: Fields): string =>
  listOf(recordOf(message).content)
    .map(recordOf)
    .map(block => (block.type === 'text' ? textOf(block.text) : ''))
    .join('')
