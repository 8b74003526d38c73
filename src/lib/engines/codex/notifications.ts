/** What Codex tells of a turn, in the words that windows understand. */
import type { CodexThreadGoal, ResultEvent, TarquenEvent } from '../../../types'
import { connectionNotice } from '../../chat/turnReply'
import { helperUpdates } from './helpers'
import { type CodexItem, type CodexNotice, kindOf } from './protocol'

const LONGEST_OUTPUT = 6000

interface Tool {
  name(item: CodexItem): string
  input(item: CodexItem): Record<string, unknown>
}

const bash: Tool = {
  name: () => 'Bash',
  input: ({ command, cmd }) => ({ command: command ?? cmd ?? '' }),
}
const edit: Tool = {
  name: () => 'Edit',
  input: ({ path, file_path, changes }) => ({ file_path: path ?? file_path ?? changes?.[0]?.path ?? '' }),
}

/** By the kind of item. */
const TOOLS: Record<string, Tool> = {
  command_execution: bash,
  shell: bash,
  file_change: edit,
  patch: edit,
  web_search: { name: () => 'WebSearch', input: ({ query }) => ({ query: query ?? '' }) },
  mcp_tool_call: {
    name: ({ tool_name, toolName, tool }) => tool_name ?? toolName ?? tool ?? 'mcp',
    input: ({ input, arguments: given }) => input ?? given ?? {},
  },
}

const WRITES_TEXT = ['agent_message', 'plan_update']

const thinking = ({ delta }: CodexNotice): TarquenEvent | null =>
  delta ? { type: 'thinking_delta', content: delta, index: 0 } : null

const EVENTS: Record<string, (notice: CodexNotice) => TarquenEvent | null> = {
  'thread/goal/updated': notice => {
    const goal = goalOf(notice)
    if (!goal) return null
    const { threadId, turnId = null } = notice
    return { type: 'codex_goal', action: 'updated', threadId: threadId ?? goal.threadId, turnId, goal }
  },
  'thread/goal/cleared': ({ threadId, turnId = null }) => ({
    type: 'codex_goal',
    action: 'cleared',
    threadId,
    turnId,
  }),
  'item/agentMessage/delta': ({ delta }) => (delta ? { type: 'text_delta', content: delta, index: 0 } : null),
  'item/agentReasoning/delta': thinking,
  'item/reasoning/textDelta': thinking,
  'item/reasoning/summaryTextDelta': thinking,
  'item/reasoning/summaryPartAdded': ({ summaryIndex }) =>
    summaryIndex ? thinking({ delta: '\n\n' }) : null,
  'item/started': notice => helpersEvent(notice) ?? itemStarted(notice.item ?? {}),
  'item/completed': notice => helpersEvent(notice) ?? itemCompleted(notice.item ?? {}),
  // Without a network, Codex waits for as long as it takes.
  error: ({ error }) =>
    /waiting for network/i.test(error?.message ?? '') ? { status: connectionNotice('Codex') } : null,
}

/** Null for everything that a window needn't hear of. */
export const mapCodexNotification = (method: string, notice: CodexNotice): TarquenEvent | null =>
  Object.hasOwn(EVENTS, method) ? EVENTS[method]!(notice) : null

export interface CodexTurnEnd {
  how: 'completed' | 'interrupted' | 'failed'
  /** Codex's own words for a failure. */
  reason: string
  /** What the turn took. Its words have been told before. */
  result: ResultEvent
}

/** Null as long as the turn goes on. Older versions have a notification for each end. */
export function codexTurnEnd(method: string, notice: CodexNotice): CodexTurnEnd | null {
  const [, end] = /^turn\/(completed|interrupted|failed)$/.exec(method) ?? []
  if (!end) return null
  const { turn, usage, error } = notice
  const status = end === 'completed' ? turn?.status : end
  return {
    how: status === 'failed' || status === 'interrupted' ? status : 'completed',
    reason: turn?.error?.message || error?.message || 'codex turn failed',
    result: {
      type: 'result',
      result: '',
      cost_usd: usage?.totalCostUsd ?? usage?.cost_usd,
      duration_ms: notice.durationMs ?? notice.duration_ms ?? turn?.durationMs ?? undefined,
    },
  }
}

/** The goal that a notification tells of. */
export function goalOf({ goal, threadId }: CodexNotice): CodexThreadGoal | null {
  if (!goal) return null
  const { tokenBudget = null } = goal as Pick<CodexThreadGoal, 'tokenBudget'>
  const numbers = ['tokensUsed', 'timeUsedSeconds', 'createdAt', 'updatedAt']
    .map(name => [name, Number(goal[name])] as const)
    .filter(([, number]) => Number.isFinite(number))
  return {
    threadId: String(goal.threadId || threadId || ''),
    objective: String(goal.objective ?? ''),
    status: String(goal.status || 'active'),
    provider: 'codex',
    tokenBudget,
    ...Object.fromEntries(numbers),
  }
}

function helpersEvent({ item, threadId }: CodexNotice): TarquenEvent | null {
  const updates = helperUpdates(item, threadId)
  return updates.length > 0 ? { type: 'codex_helpers', updates } : null
}

function itemStarted(item: CodexItem): TarquenEvent | null {
  const kind = kindOf(item)
  if (WRITES_TEXT.includes(kind)) return { type: 'text_start', index: 0 }
  const tool = TOOLS[kind]
  if (!tool) return null
  const call = { tool: tool.name(item), input: tool.input(item), id: item.id || String(Date.now()) }
  return { type: 'assistant_blocks', blocks: [{ type: 'tool_use', ...call }] }
}

function itemCompleted(item: CodexItem): TarquenEvent | null {
  if (!TOOLS[kindOf(item)]) return null
  const { id = '', aggregatedOutput, aggregated_output, output, result, error, status } = item
  const answer = aggregatedOutput ?? aggregated_output ?? output ?? result ?? error?.message ?? ''
  const content = (typeof answer === 'string' ? answer : JSON.stringify(answer)).slice(0, LONGEST_OUTPUT)
  // What the person declined didn't happen either.
  const declined = status === 'declined'
  const failed = declined || status === 'failed' || Boolean(item.exitCode ?? item.exit_code ?? 0)
  return {
    type: 'tool_results',
    results: [
      {
        type: 'tool_result',
        tool_use_id: id,
        content,
        ...(failed && { is_error: true }),
        ...(declined && { declined }),
      },
    ],
  }
}
