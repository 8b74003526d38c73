/**
 * Claude as a judge: without tools, tool servers, hooks or settings, with nothing saved, and with the person's own
 * sign-in.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { recordOf } from '../../../base/json/fields'
import type { FinishedRun } from '../fleet'

const WITHHELD = new Set([
  'ANTHROPIC_API_KEY',
  'ANTHROPIC_AUTH_TOKEN',
  'ANTHROPIC_BASE_URL',
  'CLAUDE_CODE_SIMPLE',
  'CLAUDE_CONFIG_DIR',
  'CLAUDE_SECURESTORAGE_CONFIG_DIR',
  'CLAUDE_CODE_USE_BEDROCK',
  'CLAUDE_CODE_USE_VERTEX',
  'CLAUDE_CODE_USE_FOUNDRY',
  'NODE_OPTIONS',
])

const VERDICT = /^(SIGNOFF|REJECT):\s+\S/i

export interface Question {
  args: string[]
  prompt: string
  timeoutMs: number
}

/** Runs in an empty folder, so that it finds no project's instructions. */
export function askHeadlessClaude({ args, prompt, timeoutMs }: Question): FinishedRun {
  const cwd = mkdtempSync(join(tmpdir(), 'nuvro-claude-judge-'))
  try {
    return spawnSync(process.env.TARQUEN_CLAUDE_BIN || 'claude', args, {
      cwd,
      env: nativeClaudeProviderEnv(),
      input: prompt,
      encoding: 'utf8',
      timeout: timeoutMs,
      killSignal: 'SIGKILL',
      maxBuffer: 2 ** 20,
    })
  } finally {
    rmSync(cwd, { recursive: true, force: true })
  }
}

export function nativeClaudeArgs(model: string, effort?: string): string[] {
  if (!model) throw new Error('Independent reviewer needs its pinned model')
  return [
    ['--print'],
    ['--model', model],
    effort ? ['--effort', effort] : [],
    ['--safe-mode'],
    ['--tools', ''],
    ['--allowedTools', ''],
    ['--strict-mcp-config'],
    ['--mcp-config', '{"mcpServers":{}}'],
    ['--disable-slash-commands'],
    ['--setting-sources', ''],
    ['--settings', '{"disableAllHooks":true,"verbose":false}'],
    ['--no-session-persistence'],
    ['--permission-mode', 'plan'],
    ['--output-format', 'json'],
  ].flat()
}

const nativeClaudeProviderEnv = (env = process.env): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(Object.entries(env).filter(([name]) => !WITHHELD.has(name))),
  CLAUDE_CODE_SAFE_MODE: '1',
})

/** The review's text, which must end with its only verdict. */
export function parseNativeClaudeResult({ status, stdout = '', stderr, error }: FinishedRun): string {
  if (status !== 0) throw new Error(stderr || error?.message || 'Independent Claude provider failed')
  const { type, subtype, is_error, result } = recordOf(JSON.parse(stdout))
  if (type !== 'result' || is_error || subtype !== 'success' || typeof result !== 'string')
    throw new Error('Independent Claude provider returned an invalid result')
  const lines = result.split('\n').flatMap(line => line.trim() || [])
  if (lines.length === 0 || lines.findIndex(line => VERDICT.test(line)) !== lines.length - 1)
    throw new Error('Independent review needs one final SIGNOFF or REJECT line')
  return result
}
