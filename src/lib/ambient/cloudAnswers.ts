/** Single turns of the cloud engine, without tools and without a window, for people without a Claude of their own. */
import type { BackendClient } from '../backend/backendClient'
import { BackendError } from '../backend/backendError'
import type { StreamRequest } from '../backend/streamSsePost'
import { finiteNumber, recordOf, textOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'

/** The assumed cost of an answer whose receipt doesn't tell it. */
const CREDITS = new Map([
  ['nuvro:fast', 1],
  ['nuvro:rapid', 1],
  ['nuvro:pro', 3],
  ['nuvro:max', 5],
])
const STOPPED = 'Ambient Nuvro stopped'

export interface AmbientNuvroNeeds {
  stream: BackendClient['streamSsePostWithRetry']
  /** A backend on this computer gets no token, even if the person is signed in. */
  config(): Promise<{ backendUrl: string; authToken: string; signedIn?: boolean }>
}

export interface AskOptions {
  model?: string
  maxOutputTokens?: number
  onDelta?(text: string): void
  /** Called only for a completed turn. */
  onCharge?(credits: number): void
}

export function createAmbientNuvro({ stream, config }: AmbientNuvroNeeds) {
  const inFlight = new Set<{ request?: StreamRequest }>()

  async function ask(prompt: string, options: AskOptions = {}): Promise<string> {
    const { model = 'nuvro:fast', maxOutputTokens = 120, onDelta, onCharge } = options
    if (!CREDITS.has(model)) throw new Error('Unsupported Ambient Nuvro model')
    const turn: { request?: StreamRequest } = {}
    inFlight.add(turn)
    try {
      const { backendUrl, authToken, signedIn = !!authToken } = await config()
      if (!inFlight.has(turn)) throw new Error(STOPPED)
      if (!signedIn) throw new BackendError('Sign in to Nuvro for answers', 401, undefined)
      let [streamed, whole] = ['', '']
      let receipt: unknown
      const ended = await stream(backendUrl, '/api/nuvro2/turn', {
        token: authToken,
        timeoutMs: 120_000,
        retries: 0,
        body: {
          message: prompt,
          model,
          surface: 'ambient_desktop',
          max_turns: 1,
          max_output_tokens: maxOutputTokens,
        },
        onRequest(request) {
          turn.request = request
          if (!inFlight.has(turn)) request.destroy()
        },
        onEvent({ type, content, result, receipt: newReceipt }) {
          if (!inFlight.has(turn)) return false
          if (type === 'text_delta' && typeof content === 'string') {
            streamed += content
            onDelta?.(content)
          } else if (type === 'result') {
            whole = textOf(result) || textOf(recordOf(result).result) || whole
            receipt = newReceipt ?? (isRecord(result) ? (result.receipt ?? result) : receipt)
          } else if (type === 'receipt') receipt = newReceipt
          return true
        },
      })
      if (!inFlight.has(turn)) throw new Error(STOPPED)
      onCharge?.(receiptCredits(ended.receipt ?? receipt, model))
      return streamed || whole
    } finally {
      inFlight.delete(turn)
    }
  }

  function stop(): void {
    for (const turn of inFlight) turn.request?.destroy()
    inFlight.clear()
  }

  return { ask, stop }
}

export function receiptCredits(receipt: unknown, model: string): number {
  const { billing, credits_charged, credits } = recordOf(receipt)
  const charge = finiteNumber(recordOf(billing).credits_charged ?? credits_charged ?? credits) ?? -1
  return charge >= 0 ? charge : (CREDITS.get(model) ?? 0)
}
