/**
 * What an access token says about itself. Its signature isn't checked: the backend judges tokens, and here the claims
 * only decide when to renew one and whether two belong to the same person.
 */
import { isRecord, jsonOf } from '../base/json/json'

export function jwtClaims(token: string): Record<string, unknown> | null {
  const claims = jsonOf(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())
  return isRecord(claims) ? claims : null
}

/** In milliseconds since the epoch; infinite when the token doesn't tell. */
export function expiryOf(token: string): number {
  const exp = jwtClaims(token)?.exp
  return typeof exp === 'number' && exp > 0 ? exp * 1000 : Number.POSITIVE_INFINITY
}

export function isSamePerson(token: string, other: string): boolean {
  const person = jwtClaims(token)?.sub
  return token === other || (!!person && person === jwtClaims(other)?.sub)
}
