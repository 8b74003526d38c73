/** One reply of a teammate: Claude without tools, connections, settings or a session, in a temporary folder. */
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Outcome } from '../../../types'
import { refuse } from '../../base/answers'
import { spawnTied } from '../../base/process/tiedChild'
import { promptFor, systemPromptFor, type TalkFacts } from './prompts'
import { INCOMPLETE_REPLY, makeStreamParser, type ReplyEvent } from './streamParser'

export interface ReplyOrder extends TalkFacts {
  binary: string
  env: NodeJS.ProcessEnv
  emit(event: ReplyEvent): void
  /** Ends the program. */
  signal: AbortSignal
}

type Reply = Outcome<{ text: string; firstTextMs: number | null }>

export async function startWorldClaude(order: ReplyOrder): Promise<Reply> {
  let cwd: string | undefined
  try {
    cwd = await mkdtemp(join(tmpdir(), 'nuvro-world-talk-'))
    order.signal.throwIfAborted()
    return await runIn(cwd, order)
  } catch {
    return refuse('Claude could not start this reply.')
  } finally {
    // If this fails, the system deletes the folder some day.
    if (cwd) await rm(cwd, { recursive: true, force: true }).catch(() => {})
  }
}

/** The model family that a member file's front matter names. */
export function memberModel(memberText: string): string {
  const frontMatter = /^---\n(.*?)^---$/msy.exec(memberText)?.[1] ?? ''
  const value = /^model:[ \t]*["']?([^\s"'#]+)/im.exec(frontMatter)?.[1] ?? ''
  return /^(?:claude-)?(fable|opus|sonnet|haiku)[\d.-]*$/i.exec(value)?.[1]?.toLowerCase() ?? 'sonnet'
}

async function runIn(cwd: string, order: ReplyOrder): Promise<Reply> {
  const began = Date.now()
  let firstTextMs: number | null = null
  const { child, end } = spawnTied(order.binary, argumentsFor(order), {
    cwd,
    env: order.env,
    stdio: ['pipe', 'pipe', 'ignore'],
  })
  const parser = makeStreamParser({
    abort: end,
    emit(event) {
      if (event.type === 'delta') firstTextMs ??= Date.now() - began
      order.emit(event)
    },
  })
  order.signal.addEventListener('abort', end)
  child.stdout?.on('data', parser.push)
  // A failure to write shows in the program's exit.
  child.stdin?.on('error', () => {}).end(promptFor(order))
  const [exitCode] = await once(child, 'close').catch(() => [-1])
  order.signal.removeEventListener('abort', end)
  const parsed = parser.finish()
  if (!parsed.ok) return parsed
  return exitCode === 0 ? { ...parsed, firstTextMs } : refuse(INCOMPLETE_REPLY)
}

const argumentsFor = (order: ReplyOrder) => [
  ...['-p', '--output-format', 'stream-json', '--verbose', '--include-partial-messages'],
  ...['--no-session-persistence', '--model', memberModel(order.memberText), '--tools', ''],
  ...['--strict-mcp-config', '--mcp-config', '{"mcpServers":{}}', '--setting-sources', ''],
  ...['--safe-mode', '--no-chrome', '--disable-slash-commands', '--system-prompt', systemPromptFor(order)],
]
