/**
 * Sign-ins of the stand-in. They carry their person and expiry in themselves, so they outlive a restart of it and
 * any test can make one.
 */
import { randomUUID } from 'node:crypto'

const DAY = 24 * 60 * 60

export interface Person {
  id: string
  email: string
  name: string
}

/** Made from the id alone, so any person named by a test exists. */
export const personOf = (id: string): Person => ({
  id,
  email: `${id}@nuvro.example`,
  name: id.charAt(0).toUpperCase() + id.slice(1),
})

/** The backend's answer to a sign-in, which is also the content of the credentials file. */
export function signInOf(id = 'ann', { expiresInS = 30 * DAY, refreshExpiresInS = 90 * DAY } = {}) {
  return {
    token: tokenOf(id, 'access', expiresInS),
    refresh_token: tokenOf(id, 'refresh', refreshExpiresInS),
    email: personOf(id).email,
    user_id: id,
    provider: 'nuvro',
  }
}

export type TokenState = { person: Person; expired: boolean }

/** The token's person; null if it isn't ours or of the other kind. */
export function readToken(token: unknown, kind: 'access' | 'refresh'): TokenState | null {
  try {
    const claims = JSON.parse(Buffer.from(String(token).split('.')[1] ?? '', 'base64url').toString())
    if (claims.kind !== kind) return null
    return { person: personOf(claims.sub), expired: claims.exp * 1000 <= Date.now() }
  } catch {
    return null
  }
}

function tokenOf(sub: string, kind: string, expiresInS: number): string {
  const exp = Math.floor(Date.now() / 1000) + expiresInS
  const parts = [{ alg: 'none' }, { sub, exp, kind, jti: randomUUID() }]
  return [...parts.map(part => Buffer.from(JSON.stringify(part)).toString('base64url')), 'stand-in'].join('.')
}
