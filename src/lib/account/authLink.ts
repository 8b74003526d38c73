/** The links with which the web app's sign-in page hands a sign-in back to the application. */
import { trimmedTextOf } from '../base/json/fields'

const LONGEST_LINK = 2048
const ROUTES = ['auth', 'auth/cli']
const NUVRO_AUTH_CODE_RE = /^[\w-]{20,128}$/
const STATE = /^[\w-]{43}$/

/** A one-time sign-in code, whether it came with a link or was pasted; empty for anything else. */
export function authCodeOf(value: unknown): string {
  const code = trimmedTextOf(value)
  return NUVRO_AUTH_CODE_RE.test(code) ? code : ''
}

export interface AuthLink {
  code: string
  /** Names the sign-in that the link answers. A link without one answers none of ours. */
  state: string | null
}

/** Reads a sign-in link. Null for every other link, and for one that isn't exactly as the web app makes it. */
export function readAuthLink(link: string): AuthLink | null {
  if (link.length > LONGEST_LINK || !URL.canParse(link)) return null
  const { protocol, username, password, hash, host, pathname, searchParams } = new URL(link)
  if (protocol !== 'nuvro:' || username || password || hash) return null
  if (!ROUTES.includes(`${host}${pathname}`.replace(/\/+$/, ''))) return null
  const [codes, states] = [searchParams.getAll('code'), searchParams.getAll('state')]
  const [state = null] = states
  if (codes.length !== 1 || states.length > 1 || (state !== null && !STATE.test(state))) return null
  const code = authCodeOf(codes[0])
  return code ? { code, state } : null
}
