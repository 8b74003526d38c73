/**
 * An engine can ask other engines: through the product's command-line tool, or by running their programs. The chat shows
 * who asked whom for what, and what came back. A command that is only quoted or echoed asks nobody.
 */
import { textOf } from '../../../lib/base/json/fields'
import { isRecord, jsonOf } from '../../../lib/base/json/json'
import { lineStart, truncate } from '../../../lib/base/text/plainText'
import { cliActivity } from '../../../lib/productCli/cliActivity'
import type { EngineHandoff, Message, ToolCall, ToolUseBlock } from '../../../types'
import { SHELL_TOOLS } from '../tools/labels/toolActivity'

const LONGEST_COMMAND = 32_000
const LONGEST_NAME = 100
const LONGEST_TASK = 220
const LONGEST_RESPONSE = 6000

const ENGINE_NAMES = new Map([
  ['nuvro', 'Nuvro'],
  ['nuvro-fast', 'Nuvro 2 Fast'],
  ['claude', 'Claude'],
  ['codex', 'Codex'],
  ['devin', 'Devin'],
  ['cursor', 'Cursor'],
  ['composer', 'Composer'],
  ['fable', 'Fable'],
  ['haiku', 'Haiku'],
  ['grok', 'Grok'],
  ['agy', 'Antigravity'],
  ['gemini', 'Antigravity'],
  ['antigravity', 'Antigravity'],
  ['opencode', 'OpenCode'],
  ['commandcode', 'Command Code'],
])

const VALUE_FLAGS = new Set([
  '--engine',
  '--engines',
  '--model',
  '--timeout',
  '--concurrency',
  '--prompt-file',
  '--base',
  '--jobs',
])

const VERBS = new Map<string, EngineHandoff['kind']>([
  ['ask', 'ask'],
  ['dispatch', 'build'],
  ['validate', 'review'],
])

export function engineHandoffFromTool({ tool, input }: ToolUseBlock, caller = ''): EngineHandoff | undefined {
  if (!SHELL_TOOLS.has(tool)) return undefined
  const command = textOf(input?.command) || textOf(input?.cmd)
  const description = textOf(input?.description)
  return handoffIn(command, caller, description)
}

function handoffIn(command: string, caller: string, description: string): EngineHandoff | undefined {
  if (!command || command.length > LONGEST_COMMAND) return undefined
  const activity = cliActivity(command)
  if (activity?.kind === 'engine') {
    const { engine, model } = activity
    return {
      caller: callerName(caller),
      engines: [engine],
      kind: 'ask',
      task: lineStart(description, LONGEST_TASK),
      model,
    }
  }
  const handoffs = commandsOf(command).flatMap(words => parseEngineCommand(words, caller, description) ?? [])
  return handoffs.length === 1 ? handoffs[0] : undefined
}

/** The commands of a shell line, each as its words. What is quoted is one word, whatever it holds. */
function commandsOf(line: string): string[][] {
  const token = /'[^']*'|"[^"\\]*(?:\\.[^"\\]*)*"|&&|\|\||[;|\n\r]|[^\s;|]+/gs
  const commands: string[][] = [[]]
  for (const [raw] of line.matchAll(token)) {
    if (/^(?:&&|\|\||[;|\n\r])$/.test(raw)) commands.push([])
    else commands.at(-1)!.push(unquoted(raw))
  }
  return commands
}

function unquoted(raw: string): string {
  const quote = raw.length > 1 && raw.at(-1) === raw[0] ? raw[0] : ''
  if (quote === "'") return raw.slice(1, -1)
  return quote === '"' ? raw.slice(1, -1).replace(/\\(["\\$`])/g, '$1') : raw
}

export function parseEngineCommand(
  words: readonly string[],
  caller: string,
  description: string,
): EngineHandoff | undefined {
  const [shell = '', flags = '', script] = words
  if (/^(?:.*\/)?(?:sh|bash|zsh|dash)$/.test(shell) && /^-[a-z]*c$/.test(flags) && script !== undefined)
    return handoffIn(script, caller, description)

  const afterEnv = words.slice(words[0] === 'env' ? 1 : 0)
  const start = afterEnv.findIndex(word => !/^[a-z_]\w*=/i.test(word))
  const [program = '', area = '', verb = '', ...rest] = start < 0 ? [] : afterEnv.slice(start)
  if (!/^(?:.*\/)?nuvro$/.test(program) || !/^engines?$/.test(area)) return undefined
  if ([verb, ...rest].some(word => word === '--help' || word === '-h')) return undefined

  const named = ENGINE_NAMES.get(verb.toLowerCase())
  const { engines, model, positional, hasPromptFile, hasJobs } = readArguments(rest, named)
  const isKnown = named !== undefined || VERBS.has(verb)
  if (!isKnown || engines.length === 0 || hasJobs || (positional.length === 0 && !hasPromptFile))
    return undefined

  const isTask = named !== undefined && /^[a-z][a-z\d]*-\d+$/i.test(positional[0] ?? '')
  return {
    caller: callerName(caller),
    engines,
    kind: isTask ? 'build' : (VERBS.get(verb) ?? 'ask'),
    task:
      lineStart(description, LONGEST_TASK) ||
      lineStart(positional.join(' '), LONGEST_TASK) ||
      'Assigned task',
    ...(model && { model }),
  }
}

function readArguments(words: readonly string[], named: string | undefined) {
  const engines = new Set(named ? [named] : [])
  const positional: string[] = []
  let model = ''
  let hasPromptFile = false
  let hasJobs = false
  for (let index = 0; index < words.length; index++) {
    const word = words[index]!
    // What follows says where the answer goes.
    if (/^\d?>/.test(word)) break
    const [, flag = word, inline] = /^(--[\w-]+)=(.*)$/s.exec(word) ?? []
    if (!VALUE_FLAGS.has(flag)) {
      if (!word.startsWith('-')) positional.push(word)
      continue
    }
    const value = inline ?? words[++index] ?? ''
    if (flag === '--model') model = lineStart(value, LONGEST_NAME)
    if (flag === '--prompt-file') hasPromptFile = true
    if (flag === '--jobs') hasJobs = true
    if (flag.startsWith('--engine'))
      for (const id of value.split(',')) {
        const name = ENGINE_NAMES.get(id.trim().toLowerCase())
        if (name) engines.add(name)
      }
  }
  return { engines: [...engines], positional, model, hasPromptFile, hasJobs }
}

/** The message with the answer of the engines that one of its calls asked. The very same when no call waits for it. */
export function recordEngineHandoffResult(
  message: Message,
  toolUseId: string | undefined,
  content: unknown,
  hasFailed = false,
): Message {
  // Calls whose ids repeat are told apart by what follows a "#".
  const call = message.toolCalls?.find(
    ({ id, handoff }) =>
      toolUseId && handoff && !handoff.received && (id === toolUseId || id?.startsWith(`${toolUseId}#`)),
  )
  if (!call?.handoff) return message
  const response = responseText(content)
  const answered: ToolCall = {
    ...call,
    handoff: {
      ...call.handoff,
      received: true,
      failed: hasFailed || tellsFailure(response),
      ...(response && { response: shortened(response) }),
    },
  }
  return {
    ...message,
    toolCalls: message.toolCalls?.map(each => (each === call ? answered : each)),
    parts: message.parts?.map(part =>
      part.type === 'tool' && part.tool.id === call.id ? { ...part, tool: answered } : part,
    ),
  }
}

function responseText(content: unknown): string {
  if (typeof content === 'string') return content.trim()
  if (Array.isArray(content)) {
    const texts = content.map(item => (isRecord(item) ? textOf(item.text) : ''))
    return texts.filter(Boolean).join('\n').trim()
  }
  if (!isRecord(content)) return ''
  try {
    return JSON.stringify(content, null, 2).trim()
  } catch {
    return ''
  }
}

/** Programs that answer in JSON say there how it went. */
function tellsFailure(response: string): boolean {
  const answer = response.startsWith('{') ? jsonOf(response) : undefined
  if (!isRecord(answer)) return false
  const exitCodes = [answer.exit_code, answer.exitCode]
  return (
    answer.ok === false ||
    answer.isError === true ||
    answer.is_error === true ||
    exitCodes.some(code => typeof code === 'number' && code !== 0)
  )
}

const shortened = (response: string) => truncate(response, LONGEST_RESPONSE, '\n[Response shortened]')

const callerName = (caller: string) => lineStart(caller, LONGEST_NAME) || 'Nuvro'
