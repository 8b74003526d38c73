/** The only origin that an orb's view may reach: its own on loopback. */
import type { ResponseHeaders, Session } from '../../../../shell/session'

export const ORB_PARTITION = 'nuvro-orb'

export function orbOriginAllows(origin: string, address: string): boolean {
  if (!/^http:\/\/127\.0\.0\.1:\d{1,5}$/.test(origin) || !URL.canParse(address)) return false
  const url = new URL(address)
  return url.protocol === 'http:' && url.origin === origin && !url.username && !url.password
}

/** Applies in addition to the page's own policy, so it loosens nothing. Only this stops web sockets. */
export const buildOrbCsp = (origin: string): string =>
  [
    "default-src 'none'",
    `script-src 'unsafe-inline' ${origin}`,
    `style-src 'unsafe-inline' ${origin}`,
    `connect-src ${origin}`,
    `img-src ${origin} data:`,
    "object-src 'none'",
    "frame-src 'none'",
    "worker-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ')

/** All orbs share the partition, so each request is checked against the origin of its view. */
export function lockPartition(session: Session, originOf: (pageId: number) => string): void {
  session.webRequest.onBeforeRequest(({ webContentsId, url }, answer) =>
    answer({ cancel: !orbOriginAllows(originOf(webContentsId), url) }),
  )
  session.webRequest.onHeadersReceived(({ webContentsId, url, responseHeaders }, answer) => {
    const origin = originOf(webContentsId)
    answer(orbOriginAllows(origin, url) ? { responseHeaders: withPolicy(responseHeaders, origin) } : {})
  })
  session.setPermissionRequestHandler((_page, _permission, answer) => answer(false))
  session.setPermissionCheckHandler(() => false)
}

function withPolicy(headers: ResponseHeaders, origin: string): ResponseHeaders {
  const name = Object.keys(headers).find(name => /^content-security-policy$/i.test(name))
  return {
    ...headers,
    [name ?? 'Content-Security-Policy']: [...(headers[name ?? ''] ?? []), buildOrbCsp(origin)],
  }
}
