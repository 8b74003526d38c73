/** What a tool call does, in one line of plain words. */
import type { ToolUseBlock } from '../../../../types'
import { prettyName, short, shortHead } from './cutText'

/** A rule that finds nothing to say answers the empty text. */
type Rule = (call: ToolInput) => string

export function humanizeTool({ tool, input }: Partial<Omit<ToolUseBlock, 'input'>> & { input?: unknown }) {
  const name = tool || 'tool'
  const call = readInput(input)
  const label = Object.hasOwn(RULES, name) ? RULES[name]!(call) : ''
  return label || call.intent || serverTool(name) || `Using ${prettyName(name)}`
}

interface ToolInput {
  record: Record<string, unknown>
  /** What the agent itself says that the call is for. */
  intent: string
  /** The value, where it is text. */
  text(key: string): string
  /** The words and, cut to a length, the value. Empty without a value. */
  about(words: string, key: string, longest: number): string
  /** The words and the end of a path. */
  file(words: string, key?: string): string
}

function readInput(input: unknown): ToolInput {
  const record = (typeof input === 'object' && input !== null ? input : {}) as Record<string, unknown>
  const text = (key: string) => (typeof record[key] === 'string' ? record[key] : '')
  return {
    record,
    intent: shortHead(text('description'), 70),
    text,
    about: (words, key, longest) => text(key) && `${words} ${shortHead(text(key), longest)}`,
    file: (words, key = 'file_path') => text(key) && `${words} ${short(text(key))}`,
  }
}

const shell: Rule = call => call.intent || call.about('Running', 'command', 60)
const webSearch: Rule = call => call.about('Searching web:', 'query', 40)
const always =
  (words: string): Rule =>
  () =>
    words
const unlessTold =
  (words: string): Rule =>
  call =>
    call.intent || words

const RULES: Record<string, Rule> = {
  // Kinds of tool that agents of every make announce.
  execute: call => shell(call) || 'Running a command',
  read: call => call.intent || call.file('Reading') || 'Reading files',
  edit: unlessTold('Editing files'),
  delete: unlessTold('Deleting files'),
  move: unlessTold('Moving files'),
  search: unlessTold('Searching'),
  think: unlessTold('Thinking'),
  fetch: unlessTold('Fetching information'),
  switch_mode: unlessTold('Changing mode'),
  other: unlessTold('Working'),

  Read: call => call.file('Reading'),
  Write: call => call.file('Writing'),
  Edit: call => call.file('Editing'),
  MultiEdit: call => call.file('Editing'),
  NotebookEdit: call => call.file('Editing', 'notebook_path'),
  apply_patch: unlessTold('Editing files'),
  List: call => call.file('Listing', 'path') || 'Listing files',

  Bash: shell,
  Shell: shell,
  shell,
  local_shell: shell,
  BashOutput: always('Checking a background command'),
  KillShell: always('Stopping a background command'),

  Grep: call => call.text('pattern') && `Searching "${shortHead(call.text('pattern'), 40)}"`,
  Glob: call => call.about('Finding', 'pattern', 40),
  WebFetch: call => call.about('Fetching', 'url', 50),
  WebSearch: webSearch,
  web_search: webSearch,

  Task: call => `Delegating: ${shortHead(call.intent || call.text('prompt'), 50) || 'a task'}`,
  TodoWrite: always('Updating the plan'),
  update_plan: always('Updating the plan'),
  ExitPlanMode: always('Proposing a plan'),
  AskUserQuestion: askedQuestion,
  Skill: call => call.about('Running skill', 'skill', 40),

  NuvroCLI: productCall,
  Connector: always('Checking connector health'),
  Runtime: always('Checking runtime'),
  Map: always('Reading Nuvro map'),
  Goal: always('Checking Nuvro goal'),

  // The cloud computer of a business, used by an engine on this one.
  'mcp__nuvro-cloud__cloud_run': call =>
    call.about('Running on cloud:', 'command', 60) || 'Running on the cloud computer',
  'mcp__nuvro-cloud__cloud_read_file': call =>
    call.about('Reading cloud file', 'path', 50) || 'Reading a cloud file',
  'mcp__nuvro-cloud__cloud_write_file': call =>
    call.about('Saving cloud file', 'path', 50) || 'Saving a cloud file',
  'mcp__nuvro-cloud__cloud_list_files': call =>
    (call.text('path') !== '.' && call.about('Listing cloud folder', 'path', 50)) || 'Listing cloud files',
}

function askedQuestion({ record }: ToolInput): string {
  const entries = Array.isArray(record.questions) ? record.questions : []
  const [first, ...others] = entries.flatMap((entry: { question?: unknown } | null) =>
    typeof entry?.question === 'string' && entry.question.trim() ? [entry.question] : [],
  )
  if (!first) return 'Asking a question'
  return `Asking: ${shortHead(first, 70)}${others.length > 0 ? ` (+${others.length} more)` : ''}`
}

const CALENDAR = 'Reading Nuvro calendar'
const SLACK = 'Reading Nuvro Slack'

/** By the type of the request; where it can be about one thing, `of` names the input that says which. */
const PRODUCT_CALLS: Record<string, string | { of: string }> = {
  calendar_today: CALENDAR,
  calendar_yesterday: CALENDAR,
  calendar_week: CALENDAR,
  calendar_date: CALENDAR,
  slack_channels: SLACK,
  slack_dms: SLACK,
  slack_messages: SLACK,
  slack_search: SLACK,
  integrations_status: 'Checking Nuvro integrations',
  task_status: { of: 'task' },
  task_list: { of: 'task' },
  task_show: { of: 'task' },
  skill_list: { of: 'skill' },
  skill_audit: { of: 'skill' },
  mission_status: 'Checking Nuvro missions',
  member_list: { of: 'member' },
  member_status: { of: 'member' },
  codex_goal_status: 'Checking current goal',
}

function productCall(call: ToolInput): string {
  const type = call.text('type')
  if (!type) return 'Using Nuvro CLI'
  const known = Object.hasOwn(PRODUCT_CALLS, type) ? PRODUCT_CALLS[type]! : `Using Nuvro ${prettyName(type)}`
  if (typeof known === 'string') return known
  return call.about(`Checking Nuvro ${known.of}`, known.of, 32) || `Checking Nuvro ${known.of}s`
}

function serverTool(name: string): string {
  const [, server, tool] = /^mcp__(.+?)__(.+)$/s.exec(name) ?? []
  return server && tool ? `Using ${prettyName(server)}: ${prettyName(tool)}` : ''
}
