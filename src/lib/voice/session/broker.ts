/** Takes a window's offer to the backend and brings the answer back, so that the access token never reaches a page. */
import { type Fields, hasText, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { isVoiceModel, LIVE_MODEL } from './models'

const LONGEST_OFFER = 262_144
const LONGEST_SESSION = 131_072
const TIMEOUT_MS = 45_000

export type AccountForRequest = (backendUrl?: unknown) => Promise<{ backendUrl: string; authToken?: string }>

export async function createVoiceSession(
  mainAccountForRequest: AccountForRequest,
  { sdp, session, backendUrl: named }: Fields,
): Promise<string> {
  const { backendUrl, authToken } = await mainAccountForRequest(named)
  if (!hasText(sdp) || sdp.length > LONGEST_OFFER || !isRecord(session))
    throw new Error('Invalid voice session.')
  if (!isVoiceModel(session.model)) throw new Error('Invalid voice model.')
  const configuration = JSON.stringify(session)
  if (configuration.length > LONGEST_SESSION) throw new Error('Voice session is too large.')

  const isLive = session.model === LIVE_MODEL
  const api = `${backendUrl.replace(/\/+$/, '').replace(/\/api$/, '')}/api`
  const body = new FormData()
  body.set('sdp', sdp)
  body.set('session', configuration)
  const response = await fetch(`${api}/${isLive ? 'live' : 'realtime'}/session`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${authToken}` },
    body,
    redirect: 'manual',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  }).catch(inWords)
  if (!response.ok) {
    void response.body?.cancel().catch(() => {})
    throw new Error(`Voice session failed (HTTP ${response.status}).`)
  }
  const answer = await response.text().catch(inWords)
  if (!isLive) return answer
  const { id, transport } = JSON.parse(answer)
  return JSON.stringify({ id, transport: { sdp: recordOf(transport).sdp } })
}

/** Only the text crosses the bridge; by it the window decides whether to retry. */
function inWords(cause: Error): never {
  throw new Error(
    cause.name === 'TimeoutError'
      ? 'The voice session request timed out.'
      : 'Failed to establish realtime WebRTC session: the backend could not be reached.',
    { cause },
  )
}
