import { asStep } from '../helper/stoppable'
import type { HomePlayer } from '../homePlayer'
import type { Draft, DraftRequest } from './needs'

const RULES =
  'Write only the requested draft using the supplied task. You have no file, browsing, messaging or execution tools. Never claim you performed those actions.'

/** One draft from the model on this computer. */
export async function runLocalFleetHomeDraft(
  player: HomePlayer,
  { prompt, signal, maxTokens, timeoutMs }: DraftRequest,
): Promise<Draft> {
  if (!signal.aborted && (await player.status()).state !== 'ready')
    throw new Error('Install Olni before running a local draft.')
  const limit = AbortSignal.timeout(Math.min(timeoutMs, 120_000))
  let text = ''
  const answer = () =>
    player.answer({
      messages: [
        { role: 'system', content: RULES },
        { role: 'user', content: prompt.slice(0, 20_000) },
      ],
      maxTokens,
      onDelta(piece) {
        text += piece
      },
    })
  const { finish, tokens } = await asStep(AbortSignal.any([signal, limit]), answer).catch(failure => {
    if (signal.aborted) throw new Error('Local work stopped.')
    throw limit.aborted ? new Error('The local draft timed out.') : failure
  })
  if (!text.trim()) throw new Error('No local draft came back.')
  const finishReason = finish === 'length' || tokens >= maxTokens ? 'length' : 'stop'
  return { text, finishReason, engineVersion: player.installation.revision }
}
