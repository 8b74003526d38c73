/** What Claude Code prints, in the words that windows know. */
import type { TarquenEvent, ToolResult, ToolUseBlock } from '../../../types'
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { escalationStatus } from '../../chat/escalation'
import { connectionNotice } from '../../chat/turnReply'

const LONGEST_TOOL_JSON = 2000

type Translation = (event: Fields) => TarquenEvent | null

/** Null for what no window needs to hear. */
export function normalizeClaudeEvent(event: unknown): TarquenEvent | null {
  if (!isRecord(event)) return null
  const translate = TRANSLATIONS.get(event.type)
  return translate ? translate(event) : null
}

/** The id of a message that Claude has taken up. Older programs don't tell. */
export function takenUpMessage(event: unknown): string | null {
  if (!isRecord(event) || event.type !== 'command_lifecycle' || event.state === 'queued') return null
  return event.command_uuid as string
}

/** Whether something that Claude has started goes on without it, such as a server. Undefined for all other events. */
export function runsInBackground(event: unknown): boolean | undefined {
  const { subtype, tasks } = recordOf(event)
  return subtype === 'background_tasks_changed' ? listOf(tasks).length > 0 : undefined
}

const TRANSLATIONS = new Map<unknown, Translation>([
  // These two come from the cloud engine, which speaks the same language.
  ['text_reset', ({ reason }) => ({ type: 'text_reset', ...(typeof reason === 'string' && { reason }) })],
  ['escalation', escalationStatus],
  [
    'system',
    event =>
      event.subtype === 'init'
        ? {
            type: 'system_init',
            session_id: event.session_id as string,
            model: event.model as string,
            cwd: event.cwd as string,
            slash_commands: listOf<string>(event.slash_commands),
            skills: listOf<string>(event.skills),
          }
        : retryStatus(event),
  ],
  ['assistant', event => toolCalls(contentOf(event))],
  ['user', event => toolResults(contentOf(event))],
  [
    'stream_event',
    // A helper's words are for Claude.
    ({ event, parent_tool_use_id }) => (isRecord(event) && !parent_tool_use_id ? streamPiece(event) : null),
  ],
  [
    'result',
    event => ({
      type: 'result',
      result: event.result as string,
      cost_usd: event.total_cost_usd as number,
      duration_ms: event.duration_ms as number,
      session_id: event.session_id as string,
      is_error: Boolean(event.is_error),
      api_error_status: event.api_error_status as number | string | null,
      terminal_reason: event.terminal_reason as string,
    }),
  ],
  [
    'rate_limit_event',
    ({ rate_limit_info }) => {
      const status = claudeLimitStatus(rate_limit_info)
      return status ? { status } : null
    },
  ],
])

/** Without a network, Claude tries for three minutes. Its first tries are over in a moment. */
const retryStatus = ({ subtype, attempt, error_status }: Fields): TarquenEvent | null =>
  subtype === 'api_retry' && Number(attempt) > 3 && !error_status
    ? { status: connectionNotice('Claude') }
    : null

function toolCalls(content: Fields[]): TarquenEvent | null {
  const blocks = content
    .filter(block => block.type === 'tool_use')
    .map(({ name, input, id }) => ({ type: 'tool_use', tool: name, input, id }) as ToolUseBlock)
  return blocks.length > 0 ? { type: 'assistant_blocks', blocks } : null
}

function toolResults(content: Fields[]): TarquenEvent | null {
  const results = content
    .filter(block => block.type === 'tool_result')
    .map(
      (block): ToolResult => ({
        type: 'tool_result',
        tool_use_id: block.tool_use_id as string,
        content: toolTextOf(block.content),
        ...(block.is_error ? { is_error: true } : {}),
      }),
    )
  return results.length > 0 ? { type: 'tool_results', results } : null
}

/** A piece of a message that is still being written. */
function streamPiece(event: Fields): TarquenEvent | null {
  const index = event.index as number
  const block = recordOf(event.content_block)
  const delta = recordOf(event.delta)
  switch (event.type) {
    case 'content_block_start':
      if (block.type === 'thinking') return { type: 'thinking_start', index }
      return block.type === 'text' ? { type: 'text_start', index } : null
    case 'content_block_delta':
      if (delta.type === 'text_delta' && delta.text)
        return { type: 'text_delta', content: delta.text as string, index }
      return delta.type === 'thinking_delta' && delta.thinking
        ? { type: 'thinking_delta', content: delta.thinking as string, index }
        : null
    case 'content_block_stop':
      return { type: 'block_stop', index }
    default:
      return null
  }
}

/** The line for a person whose subscription is used up; empty in every other case. */
export function claudeLimitStatus(info: unknown): string {
  const { status, resetsAt } = recordOf(info)
  if (status !== 'rejected') return ''
  const seconds = Number(resetsAt)
  const resets =
    Number.isFinite(seconds) && seconds > 0 ? ` Resets ${new Date(seconds * 1000).toLocaleString()}.` : ''
  return `Claude reports that this subscription has reached its usage limit.${resets} Stop and switch models, or retry after it resets.`
}

const contentOf = ({ message }: Fields) => listOf(recordOf(message).content).filter(isRecord)

function toolTextOf(content: unknown): string {
  if (typeof content === 'string') return content
  return content === undefined ? '' : JSON.stringify(content).slice(0, LONGEST_TOOL_JSON)
}
