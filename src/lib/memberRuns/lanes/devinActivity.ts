import { relative, resolve, sep } from 'node:path'
import type { MemberOperateProgress } from '../../../types'
import { type Fields, firstText, listOf, recordOf, textOf } from '../../base/json/fields'
import { lineStart } from '../../base/text/plainText'
import { normalizeAcpTextContent } from '../../engines/acp/sessionUpdates'

const VERBS = new Map([
  ['read', 'Read'],
  ['edit', 'Edit'],
  ['delete', 'Remove'],
  ['execute', 'Run'],
  ['search', 'Search'],
  ['fetch', 'Open'],
])

/** What a person may see of one update of a session: its words and its steps, never its thoughts. */
export function devinActivityFromUpdate(value: unknown, cwd: string): MemberOperateProgress | null {
  const update = recordOf(value)
  if (update.sessionUpdate === 'tool_call') return toolStep(recordOf(update.toolCall ?? update), cwd)
  const append = update.sessionUpdate === 'agent_message_chunk' && normalizeAcpTextContent(update.content)
  return append ? { kind: 'text', append } : null
}

function toolStep(tool: Fields, cwd: string): MemberOperateProgress {
  const input = recordOf(tool.rawInput ?? tool.input)
  const location = textOf(recordOf(listOf(tool.locations)[0]).path) || firstText(input, ['file_path', 'path'])
  const path = location && resolve(cwd, location)
  const detail =
    (path && shownPath(path, cwd)) ||
    textOf(input.command) ||
    firstText(tool, ['title', 'name', 'kind']) ||
    'Tool'
  const verb = VERBS.get(textOf(tool.kind)) ?? 'Action'
  return { kind: 'tool', text: `${verb}: ${lineStart(detail, 260)}`, ...(path && { path }) }
}

function shownPath(path: string, cwd: string): string {
  const inside = relative(cwd, path)
  return inside.startsWith('..') ? path.split(sep).slice(-3).join('/') : inside
}
