/** The tool calls that a receipt lists. Every engine names their parts in its own way. */
import { firstText, recordOf } from '../../../../lib/base/json/fields'

export interface ReceiptToolRow {
  id: string
  label: string
  done: boolean
}

/** They say that an engine was thinking, not what it did. */
const IGNORED = new Set(['thinking', 'reasoning', 'status', 'progress', 'text', 'message', 'system'])

const NAME = ['tool', 'tool_name', 'toolName', 'name', 'kind', 'type']
const OBJECT_OF_ARGS = ['path', 'file_path', 'filePath', 'command', 'cmd', 'query', 'object']
const OBJECT = ['path', 'file_path', 'filePath', 'command', 'cmd', 'label', 'object']

const ENDED = /^(?:ok|done|completed?|success|succeeded|finished)$/i

export function receiptToolRows(toolEvents: unknown): ReceiptToolRow[] {
  if (!Array.isArray(toolEvents)) return []
  return toolEvents.flatMap((entry, index) => {
    const event = recordOf(entry)
    const name = firstText(event, NAME)
    if (IGNORED.has(name.toLowerCase())) return []
    const object = firstText(recordOf(event.args), OBJECT_OF_ARGS) || firstText(event, OBJECT)
    const label = [name === 'tool' ? '' : name, object].filter(Boolean).join(' ')
    if (!label) return []
    const id = typeof event.id === 'string' && event.id ? event.id : `receipt-tool-${index + 1}`
    return [{ id, label, done: hasEnded(event) }]
  })
}

function hasEnded({ done, status, result }: Record<string, unknown>): boolean {
  const details = recordOf(result)
  return (
    done === true || [status, result, details.status, details.outcome].some(word => ENDED.test(String(word)))
  )
}
