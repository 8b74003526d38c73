import { isHttpUrl } from '../base/text/webAddress'
import { backendUrl, isLocalBackendUrl } from './backendUrl'
import { type ConnectionPools, openRequest } from './connectionPools'

const NUVRO2_PREWARM_TTL_MS = 60_000

export type PrewarmConnection = (baseUrl: string, token?: string) => void

/** Opens a connection to the backend early, so that a window's first call or turn doesn't wait for one. */
export function createPrewarmConnection(pools: ConnectionPools, now = Date.now): PrewarmConnection {
  let warmed = { key: '', at: 0 }
  return (baseUrl, token) => {
    if (!isHttpUrl(baseUrl) || isLocalBackendUrl(baseUrl)) return
    const pathname = '/api/health'
    const url = backendUrl(baseUrl, pathname)
    const key = `${url.origin}|${Boolean(token)}`
    if (key === warmed.key && now() - warmed.at < NUVRO2_PREWARM_TTL_MS) return
    warmed = { key, at: now() }
    const headers = { Accept: 'application/json', ...(token && { Authorization: `Bearer ${token}` }) }
    openRequest(pools, { url, pathname, headers, timeoutMs: 1500 })
      .on('response', response => response.resume().on('error', () => {}))
      // The call that needs the connection will say what is wrong.
      .on('error', () => {})
      .end()
  }
}
