/** One answer of the local Claude Code, which can read the campaign's folder. */
import type { AskClaude } from '../../../engines/claude/askClaude'

export type AskModel = (folder: string, prompt: string) => Promise<string>

export const createAskModel =
  (askClaude: AskClaude): AskModel =>
  async (cwd, prompt) => {
    const { text, error, timedOut } = await askClaude({
      prompt,
      cwd,
      model: 'claude-sonnet-5-5',
      options: ['--allowedTools', 'Read,Grep,Glob'],
      budgetUsd: '0.50',
      timeoutMs: 120_000,
    })
    if (timedOut) throw new Error('That took too long. Try again.')
    if (!text.trim()) throw new Error(error || 'No answer came back.')
    return text.trim()
  }
