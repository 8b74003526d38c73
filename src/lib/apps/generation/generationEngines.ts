/**
 * The two ways to have one prompt answered with a text. A prompt may carry words that others wrote, so neither gets a
 * tool, and the local one works outside every project.
 */
import { tmpdir } from 'node:os'
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import type { RunProcessCapture } from '../../base/process/runProcessCapture'
import { createOneShotTurn, type OneShotTurnNeeds } from '../../cloudEngine/oneShotTurn'
import { ONE_RECORD } from '../../engines/claude/claudeArguments'
import { OWN_SETTINGS_ONLY } from '../../engines/claude/foreignFolder'
import type { EngineForOneRun } from '../../engines/engines'

const APP_GENERATION_NO_TOOL_ARGS = [
  ...['--tools', ''],
  ...OWN_SETTINGS_ONLY,
  '--disable-slash-commands',
  '--no-session-persistence',
  ...['--permission-mode', 'dontAsk'],
]

export type GenerationTurn = { ok: true; text: string } | { ok: false; error: string; timedOut?: boolean }

export interface GenerationEnginesNeeds extends OneShotTurnNeeds {
  claude: EngineForOneRun
  runProcessCapture: RunProcessCapture
}

export type GenerationEngines = ReturnType<typeof createGenerationEngines>

export function createGenerationEngines(needs: GenerationEnginesNeeds) {
  const oneShotTurn = createOneShotTurn(needs)

  async function generateBlockTextViaNuvro2Fast(prompt: string): Promise<GenerationTurn> {
    try {
      const answer = await oneShotTurn(prompt, { retries: 1, body: { max_output_tokens: 4096 } })
      if (!answer) return refuse('not signed in to Nuvro')
      const { text, completed } = answer
      if (text) return { ok: true, text }
      return refuse(
        completed ? 'Nuvro 2.5 returned no output' : 'Nuvro 2.5 stream ended before the answer finished',
      )
    } catch (error) {
      return refuse(messageOf(error, 'Nuvro 2.5 turn failed'))
    }
  }

  async function runAppGenerationTurn(
    prompt: string,
    { timeoutMs = 60_000, budgetUsd = '0.30', model = '' } = {},
  ): Promise<GenerationTurn> {
    const args = [
      // With a hyphen in front it would be read as an option.
      ...['-p', prompt.startsWith('-') ? `\n${prompt}` : prompt],
      ...(model ? ['--model', model] : []),
      ...ONE_RECORD,
      ...APP_GENERATION_NO_TOOL_ARGS,
      ...['--max-budget-usd', budgetUsd],
    ]
    const [claude, env] = await Promise.all([needs.claude.find(), needs.claude.env()])
    const run = await needs.runProcessCapture(claude, args, {
      cwd: tmpdir(),
      env,
      timeoutMs,
      maxOutput: 120_000,
    })
    if (run.timedOut) return { ...refuse('The agent took too long.'), timedOut: true }
    if (run.error && !run.stdout) return refuse(run.error)
    const envelope = jsonOf(run.stdout)
    if (envelope === undefined) return { ok: true, text: run.stdout }
    const { is_error, result } = recordOf(envelope)
    if (is_error === true) return refuse('Claude Code could not answer. Check that it is signed in.')
    return { ok: true, text: textOf(result) }
  }

  return { generateBlockTextViaNuvro2Fast, runAppGenerationTurn }
}
