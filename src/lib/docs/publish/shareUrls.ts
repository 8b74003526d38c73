import { DEFAULT_BACKEND_URL, DEFAULT_WEB_BASE } from '../../application/settings'

export const publicDocUrl = (backendUrl: string, token: string): string =>
  `${nuvroWebBaseFromBackend(backendUrl)}/app/${token}`

export const docAnalyticsUrl = (backendUrl: string, token: string): string =>
  `${nuvroWebBaseFromBackend(backendUrl)}/dashboard/apps/${token}/analytics`

/** A developer's own backend still links to the public site. */
export function nuvroWebBaseFromBackend(backendUrl: string): string {
  const address = backendUrl || DEFAULT_BACKEND_URL
  if (!URL.canParse(address)) return DEFAULT_WEB_BASE
  const { protocol, hostname } = new URL(address)
  const isLocal = hostname === 'localhost' || hostname.startsWith('127.')
  return isLocal ? DEFAULT_WEB_BASE : `${protocol}//${hostname.replace(/^api\./, '')}`
}
