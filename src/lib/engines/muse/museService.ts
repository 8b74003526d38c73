/** One question to Muse's chat-completions service, and its answer piece by piece. */
import { listOf, numberOf, recordOf, textOf } from '../../base/json/fields'

export const MUSE_MODEL = 'muse-spark-1.1'

const MAX_TOKENS = 16_384
const COUNTS = ['prompt_tokens', 'completion_tokens', 'total_tokens'] as const

export type TokenCounts = { [Count in (typeof COUNTS)[number]]?: number }

/** A failure in our own words. No other is shown or logged: the service's and the system's may quote the key. */
export class MuseFailure extends Error {}

export interface MuseQuestion {
  baseUrl: string
  key: string
  prompt: string
  signal: AbortSignal
}

/** Ends only when the service has said that the answer is complete. */
export async function* askMuse({
  baseUrl,
  key,
  prompt,
  signal,
}: MuseQuestion): AsyncGenerator<{ text: string; counts: TokenCounts }> {
  const response = await fetch(`${baseUrl.replace(/\/+$/, '')}/v1/chat/completions`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${key}` },
    body: JSON.stringify({
      model: MUSE_MODEL,
      messages: [{ role: 'user', content: prompt }],
      stream: true,
      stream_options: { include_usage: true },
      max_tokens: MAX_TOKENS,
    }),
    signal,
  })
  if (!response.ok) {
    await response.body?.cancel()
    throw new MuseFailure(`Muse request failed (HTTP ${response.status}).`)
  }
  for await (const line of linesOf(response.body!)) {
    signal.throwIfAborted()
    const data = line.startsWith('data:') ? line.slice('data:'.length).trim() : ''
    if (data === '[DONE]') return
    if (!data) continue
    const { error, usage, choices } = recordOf(JSON.parse(data))
    if (error) throw new Error('The service told of an error.')
    yield { text: textOf(recordOf(recordOf(listOf(choices)[0]).delta).content), counts: countsOf(usage) }
  }
  throw new MuseFailure('Muse stream ended before completion. Please try again.')
}

async function* linesOf(body: NonNullable<Response['body']>): AsyncGenerator<string> {
  let rest = ''
  for await (const text of body.pipeThrough(new TextDecoderStream())) {
    const lines = (rest + text).split('\n')
    rest = lines.pop()!
    yield* lines
  }
  yield rest
}

const countsOf = (usage: unknown): TokenCounts =>
  Object.fromEntries(
    COUNTS.map(name => [name, numberOf(recordOf(usage)[name]) ?? -1] as const).filter(
      ([, count]) => count >= 0,
    ),
  )
