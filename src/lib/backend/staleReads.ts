/** Which remembered answers stop being true: after a successful write, and when another person signs in. */

const MEMBER_READS = ['/api/members']
export const BUSINESS_READS = ['/api/business/', '/api/business/workspace-picker', '/api/members']

/** The first row that matches counts. Routes without a row (chat messages, file syncs …) change no remembered read. */
const CHANGES: [route: RegExp, staleReads: string[]][] = [
  [/^\/api\/members(\/|$)/, MEMBER_READS],
  [/^\/api\/business$/, BUSINESS_READS],
  [/^\/api\/business\/workspace-picker(\/|$)/, []],
  [/^\/api\/business\/[^/]+$/, BUSINESS_READS],
  [
    /^\/api\/business\/[^/]+\/(members|invites|invite|invitations|leave|join|roles|transfer)(\/|$)/,
    BUSINESS_READS,
  ],
  [/^\/api\/business\/[^/]+\/workspaces$/, BUSINESS_READS],
]

/** The beginnings of the routes whose remembered answers a successful call has made stale. */
export function readPrefixesChangedBy(method: string | undefined, pathname: string): string[] {
  if (!method || method.toUpperCase() === 'GET') return []
  const route = pathname.replace(/[?#].*$/s, '').replace(/\/+$/, '')
  return CHANGES.find(([pattern]) => pattern.test(route))?.[1] ?? []
}

/** Who is signed in, as the main process's configuration tells it. */
export interface SignedInAccount {
  backendUrl: string
  authToken?: string
  userId?: string
}

/** Stays the same when a person's token is renewed; empty when nobody is signed in. */
export function accountMarker({ backendUrl, authToken, userId }: SignedInAccount): string {
  if (!authToken) return ''
  return userId ? `${backendUrl}|user:${userId}` : `${backendUrl}|token:${authToken}`
}
