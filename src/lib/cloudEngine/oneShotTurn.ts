/** One prompt, answered by one step of the fast cloud model, without tools. */
import type { GetConfigPayload } from '../account/configuration'
import type { BackendClient } from '../backend/backendClient'
import { type Fields, textOf } from '../base/json/fields'
import { authTokenForBackend } from './backendChoice'
import { extractBlockText } from './blockText'
import type { CloudEngine } from './cloudEngine'

export interface OneShotTurnNeeds {
  getConfigPayloadAsync: GetConfigPayload
  resolveNuvro2BackendUrl: CloudEngine['resolveNuvro2BackendUrl']
  streamSsePostWithRetry: BackendClient['streamSsePostWithRetry']
}

export type OneShotTurn = ReturnType<typeof createOneShotTurn>

export function createOneShotTurn(needs: OneShotTurnNeeds) {
  /** Null when nobody is signed in. Rejects when the stream fails. */
  return async (prompt: string, { retries, body }: { retries: number; body: Fields }) => {
    const { authToken, backendUrl } = await needs.getConfigPayloadAsync({ includeCli: false })
    if (!authToken) return null
    const { url } = await needs.resolveNuvro2BackendUrl({ configuredBackendUrl: backendUrl, useTools: false })
    let streamed = ''
    let completed = false
    const { receipt } = await needs.streamSsePostWithRetry(url, '/api/nuvro2/turn', {
      token: authTokenForBackend(url, authToken),
      timeoutMs: 90_000,
      retries,
      body: { message: prompt, model: 'nuvro:fast', max_turns: 1, disable_connector_tools: true, ...body },
      onEvent(event) {
        if (event.type === 'receipt' || event.status === 'complete') completed = true
        if (event.type === 'text_delta') streamed += textOf(event.content ?? event.delta ?? event.text)
      },
    })
    return { text: extractBlockText(receipt, streamed, { completed }), receipt, completed }
  }
}
