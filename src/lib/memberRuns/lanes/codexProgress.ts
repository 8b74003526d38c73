/** What a person is told of one event of Codex, in the spellings of both its one-shot run and its app server. */
import type { MemberOperateProgress } from '../../../types'
import { type Fields, firstText, listOf, recordOf, textOf } from '../../base/json/fields'
import { compact } from '../shortText'

const DELTAS = ['item/agentMessage/delta', 'item/agentReasoning/delta']
const COMMANDS = ['command_execution', 'shell', 'commandExecution']
const MESSAGES = ['agent_message', 'agentMessage']

const STARTED_STEPS = [
  { kinds: COMMANDS, verb: 'Run', fields: ['command', 'cmd'], longest: 220 },
  {
    kinds: ['file_change', 'patch', 'fileChange'],
    verb: 'Edit',
    fields: ['path', 'file_path'],
    longest: 220,
  },
  { kinds: ['web_search', 'webSearch'], verb: 'Search', fields: ['query'], longest: 160 },
  {
    kinds: ['mcp_tool_call', 'mcpToolCall'],
    verb: 'Tool',
    fields: ['tool_name', 'toolName'],
    longest: 120,
    unnamed: 'mcp',
  },
]

export function formatCodexProgress(event: Fields): MemberOperateProgress | null {
  const name = firstText(event, ['method', 'type'])
  const params = recordOf(event.params)
  if (DELTAS.includes(name) && typeof params.delta === 'string')
    return { kind: 'thinking', append: params.delta }

  const item = recordOf(params.item ?? event.item)
  const kind = firstText(item, ['item_type', 'type'])
  const step = /^item[./]started$/.test(name) && STARTED_STEPS.find(({ kinds }) => kinds.includes(kind))
  if (step) {
    const detail = firstText(item, step.fields) || step.unnamed
    return { kind: 'tool', text: `${step.verb}: ${compact(detail, step.longest)}` }
  }
  const isCompleted = /^item[./]completed$/.test(name)
  if (isCompleted && COMMANDS.includes(kind)) {
    const output = compact(firstText(item, ['output', 'result']), 240)
    return output ? { kind: 'tool', text: `Done: ${output}` } : null
  }
  const text = compact(
    isCompleted && MESSAGES.includes(kind) ? textOf(item.text) : codexAnswerText(event),
    500,
  )
  return text ? { kind: 'text', text } : null
}

export function codexAnswerText({ item, message, content, output_text }: Fields): string {
  const [firstBlock] = listOf(recordOf(message).content)
  return textOf(recordOf(item).text ?? recordOf(firstBlock).text ?? content ?? output_text)
}
