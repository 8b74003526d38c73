import type { Answer, HomeAnswer } from '../helper/answers'
import type { ModelAnswer, ModelMessage } from '../helper/protocol'
import { asStep } from '../helper/stoppable'
import { ANSWER_MAX_TOKENS } from '../knobs/limits'
import { endAtSentence, noEmDash } from '../knobs/modelText'

export interface TextListeners {
  onText(piece: string): void
  /** Replaces all text shown so far. */
  onReset(text: string): void
}

export const isCapped = ({ finish, tokens }: ModelAnswer, maxTokens: number): boolean =>
  finish ? finish === 'length' : tokens >= maxTokens

/** An answer that reaches the token limit ends with its last complete sentence. */
export async function plainAnswer(
  answer: Answer,
  messages: ModelMessage[],
  { onText, onReset }: TextListeners,
  signal: AbortSignal,
): Promise<HomeAnswer & { trimmed?: boolean }> {
  let said = ''
  // Replacing a dash also removes the blanks around it, which may arrive in separate pieces.
  let held = ''
  function onDelta(written: string): void {
    const text = held + written
    held = /[\s—]*$/.exec(text)![0]
    const piece = noEmDash(text.slice(0, text.length - held.length))
    if (!piece) return
    said += piece
    onText(piece)
  }
  const result = await asStep(signal, () => answer({ messages, maxTokens: ANSWER_MAX_TOKENS, onDelta }))
  if (!isCapped(result, ANSWER_MAX_TOKENS)) return result
  const whole = endAtSentence(said)
  if (whole !== said.trimEnd()) onReset(whole)
  return { ...result, trimmed: true }
}
