/**
 * Two ways to answer a single prompt. It may contain other people's words, so neither engine gets tools, and the local
 * one runs outside every project.
 */
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { createOneShotTurn, type OneShotTurnNeeds } from '../../cloudEngine/oneShotTurn'
import type { AskClaude } from '../../engines/claude/askClaude'

const APP_GENERATION_NO_TOOL_ARGS = [
  ...['--tools', ''],
  '--disable-slash-commands',
  ...['--permission-mode', 'dontAsk'],
]

export type GenerationTurn = { ok: true; text: string } | { ok: false; error: string; timedOut?: boolean }

export interface GenerationEnginesNeeds extends OneShotTurnNeeds {
  askClaude: AskClaude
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
    const options = APP_GENERATION_NO_TOOL_ARGS
    const answer = await needs.askClaude({ prompt, model, options, budgetUsd, timeoutMs })
    if (answer.timedOut) return { ...refuse('The agent took too long.'), timedOut: true }
    return answer.error ? refuse(answer.error) : { ok: true, text: answer.text }
  }

  return { generateBlockTextViaNuvro2Fast, runAppGenerationTurn }
}
