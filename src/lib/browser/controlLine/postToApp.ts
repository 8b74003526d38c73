/** The calling end of a control line, for the scripts that engines start. */
import { once } from 'node:events'
import { type IncomingMessage, request } from 'node:http'
import { text } from 'node:stream/consumers'
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { readTextOrEmpty } from '../../base/files/fileProbes'
import type { Fields } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'

export interface AppCall {
  baseUrl?: string
  token: string
  name: string
  args?: unknown
  timeoutMs?: number
  /** Aborting it ends the call, and any wait for the person. */
  signal?: AbortSignal
}

/** Never fails: an error is `ok` false with a sentence. */
export async function postToApp(call: AppCall): Promise<Fields> {
  const { baseUrl, token, name, args = {}, timeoutMs = 60_000, signal } = call
  if (!URL.canParse('/call', baseUrl)) return refuse('The Nuvro app address is missing.')
  const url = new URL('/call', baseUrl)
  if (url.hostname !== '127.0.0.1') return refuse('The Nuvro app address must be loopback.')

  try {
    const headers = {
      'content-type': 'application/json',
      authorization: `Bearer ${token}`,
    }
    const sent = request(url, { method: 'POST', headers, timeout: timeoutMs, agent: false, signal })
    sent.on('timeout', () => sent.destroy(new Error('timed out')))
    // Once the answer has begun, reading it throws this failure.
    sent.on('error', () => {})
    sent.end(JSON.stringify({ name, args }))
    const [response] = (await once(sent, 'response')) as [IncomingMessage]
    const reply = jsonOf(await text(response))
    return isRecord(reply) ? reply : refuse(`The Nuvro app answered ${response.statusCode}.`)
  } catch (error) {
    return refuse(`The Nuvro browser is not reachable (${messageOf(error)}). Is the app open?`)
  }
}

/** The line's secret, read for every call. It is in a file so that no list of processes shows it. */
export const resolveToken = async (tokenFile = ''): Promise<string> =>
  (await readTextOrEmpty(tokenFile)).trim()
