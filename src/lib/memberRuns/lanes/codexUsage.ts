import { type Fields, recordOf } from '../../base/json/fields'

/** Cached input is a part of the input, and reasoning a part of the output. */
export interface CodexUsage {
  input_tokens: number
  cached_input_tokens: number | null
  output_tokens: number
  reasoning_output_tokens: number | null
  total_tokens: number
}

/** Null when a turn's counts are missing: an unknown total is better than one that is too low. */
export function addCodexTurnUsage(totals: CodexUsage | null, event: Fields): CodexUsage | null {
  const turn = recordOf(event.usage)
  const { input_tokens: input, output_tokens: output } = turn
  if (!isCount(input) || !isCount(output)) return null

  function sumOfPart(name: 'cached_input_tokens' | 'reasoning_output_tokens', whole: number) {
    const [before, part] = [totals ? totals[name] : 0, turn[name]]
    return before !== null && isCount(part) && part <= whole ? before + part : null
  }
  const total_tokens = (totals?.total_tokens ?? 0) + input + output
  if (!isCount(total_tokens)) return null
  return {
    input_tokens: (totals?.input_tokens ?? 0) + input,
    cached_input_tokens: sumOfPart('cached_input_tokens', input),
    output_tokens: (totals?.output_tokens ?? 0) + output,
    reasoning_output_tokens: sumOfPart('reasoning_output_tokens', output),
    total_tokens,
  }
}

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0
