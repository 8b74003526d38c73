/** One Claude Code process without tools that stays alive between answers, so that none waits for its start. */
import type { ChildProcess } from 'node:child_process'
import { type Fields, listOf, recordOf, textOf } from '../../../base/json/fields'
import { readJsonLines } from '../../../base/process/readLines'
import { keepNewest } from '../../../base/process/runProcessCapture'
import { spawnTied } from '../../../base/process/tiedChild'
import { OWN_SETTINGS_ONLY } from '../../../engines/claude/foreignFolder'
import { OUTSIDE_PROJECTS } from '../children'

export const ANSWER_MODEL = 'claude-haiku-5-5'
export const ANSWER_TIMEOUT_MS = 45_000

const STREAMING = ['--input-format', 'stream-json', '--output-format', 'stream-json', '--verbose']

export interface WarmClaudeNeeds {
  resolveBin(): Promise<string>
  env: NodeJS.ProcessEnv
  model?: string
  onChild?(child: ChildProcess): void
  timeoutMs?: number
}

interface Turn {
  text: string
  hasStreamed: boolean
  timer: NodeJS.Timeout
  onDelta?(text: string): void
  resolve(reply: string): void
  reject(error: Error): void
}

export type WarmClaude = ReturnType<typeof createAmbientWarmClaude>

export function createAmbientWarmClaude(needs: WarmClaudeNeeds) {
  const { resolveBin, env, model = ANSWER_MODEL, onChild, timeoutMs = ANSWER_TIMEOUT_MS } = needs
  let current: ChildProcess | undefined
  let started: Promise<ChildProcess> | undefined
  let turn: Turn | undefined
  /** Rises whenever the process is given up, so that an outdated start spawns nothing. */
  let generation = 0

  function start(): Promise<ChildProcess> {
    const mine = generation
    started ??= launch(mine).catch(error => {
      if (mine === generation) started = undefined
      throw error
    })
    return started
  }

  async function launch(mine: number): Promise<ChildProcess> {
    const claude = await resolveBin()
    if (mine !== generation) throw new Error('Ambient Claude start cancelled')
    const args = [
      '-p',
      ...STREAMING,
      '--include-partial-messages',
      '--model',
      model,
      '--tools',
      '',
      ...OWN_SETTINGS_ONLY,
    ]
    const { child } = spawnTied(claude, args, { cwd: OUTSIDE_PROJECTS, env })
    const complaint = keepNewest(child.stderr, 800)
    const onFailure = (error: Error) => child === current && giveUp(error)
    current = child
    onChild?.(child)
    child.on('error', onFailure)
    child.on('close', code => onFailure(new Error(`Ambient Claude exited ${code}: ${complaint()}`)))
    child.stdin?.on('error', onFailure)
    if (child.stdout) readJsonLines(child.stdout, event => child === current && take(recordOf(event)))
    return child
  }

  function take({ type, event, message, is_error, result }: Fields): void {
    if (!turn) return
    if (type === 'result') {
      const { text, resolve, reject } = endTurn()!
      if (is_error) reject(new Error(textOf(result) || 'Claude turn failed'))
      else resolve(text || textOf(result))
      return
    }
    let piece = ''
    if (type === 'stream_event' && recordOf(event).type === 'content_block_delta') {
      piece = textOf(recordOf(recordOf(event).delta).text)
      turn.hasStreamed ||= piece !== ''
    } else if (type === 'assistant' && !turn.hasStreamed)
      piece = listOf(recordOf(message).content)
        .map(recordOf)
        .map(block => (block.type === 'text' ? textOf(block.text) : ''))
        .join('')
    turn.text += piece
    if (piece) turn.onDelta?.(piece)
  }

  function endTurn(): Turn | undefined {
    const ended = turn
    turn = undefined
    clearTimeout(ended?.timer)
    return ended
  }

  /** The next question starts a new process. */
  function giveUp(error: Error): void {
    generation++
    current?.kill('SIGTERM')
    current = started = undefined
    endTurn()?.reject(error)
  }

  async function ask(prompt: string, onDelta?: (text: string) => void): Promise<string> {
    const child = await start()
    if (child !== current) throw new Error('Ambient Claude stopped')
    if (turn) throw new Error('Ambient Claude already has a turn in flight')
    return new Promise((resolve, reject) => {
      const timer = setTimeout(
        () => giveUp(new Error(`Ambient Claude timed out after ${timeoutMs}ms`)),
        timeoutMs,
      )
      turn = { text: '', hasStreamed: false, timer, onDelta, resolve, reject }
      const message = { role: 'user', content: [{ type: 'text', text: prompt }] }
      child.stdin?.write(`${JSON.stringify({ type: 'user', message })}\n`)
    })
  }

  return { start, ask, stop: () => giveUp(new Error('Ambient Claude stopped')) }
}
