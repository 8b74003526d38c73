/**
 * The address of a route on the backend. A route of any other origin is refused, however it is written: the call
 * would take the person's sign-in there.
 */
export function backendUrl(baseUrl: string, pathname: string): URL {
  const base = new URL(baseUrl.endsWith('/') ? baseUrl : `${baseUrl}/`)
  const url = new URL(pathname, base)
  if (url.origin !== base.origin) throw new Error(`Not a route of the backend: ${url.origin}`)
  return url
}

export const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]']

export const isLocalBackendUrl = (url: string) =>
  URL.canParse(url) && LOOPBACK_HOSTS.includes(new URL(url).hostname)
