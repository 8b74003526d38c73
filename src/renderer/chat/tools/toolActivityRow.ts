/** A tool call as one row of the group that it is in. */
import type { CliActivity, ToolCall } from '../../../types'
import { activityOf } from './labels/toolActivity'

export interface ToolActivityRow {
  id: string
  verb: string
  object: string
  /** The whole command behind a recognised activity. */
  detail?: string
  status: 'running' | 'completed' | 'failed'
}

/** `live`: the message is still streaming. What isn't done then will never be heard of again. */
export function toolActivityRow(call: ToolCall, index: number, live = false): ToolActivityRow {
  const activity = activityOf(call)
  const command = call.label.replace(/^(?:running|ran) /i, '')
  const mishap = mishapOf(call, live)
  const [verb, object] = mishap ? [mishap, command] : wordsOf(call, activity)
  return {
    id: call.id ?? `tool-${index}`,
    verb,
    object,
    ...(activity && { detail: command }),
    status: mishap ? 'failed' : call.done ? 'completed' : 'running',
  }
}

function mishapOf({ declined, failed, done }: ToolCall, live: boolean): string | undefined {
  if (declined) return 'Declined:'
  if (failed) return 'Failed:'
  return done || live ? undefined : 'No confirmation:'
}

function wordsOf(
  { label, done }: ToolCall,
  activity: CliActivity | undefined,
): [verb: string, object: string] {
  if (activity?.kind === 'memory-search') return [done ? 'Searched' : 'Searching', 'Nuvro memory']
  if (activity?.kind === 'memory-read') return ['Reading', activity.subject ?? 'a memory note']
  if (activity?.kind === 'nuvro') return ['Running', `Nuvro ${activity.subject}`]
  const [, verb = '', object = ''] = /^\s*(\S+)\s*(.*)$/s.exec(label) ?? []
  return [verb || 'tool', object]
}
