import { sha256 } from '../base/sha256'
import type { SignedInAccount } from './staleReads'

/**
 * Names whom something kept on this computer belongs to: a hash of the backend and the person, so it outlasts a renewed
 * token and tells nobody who it is. Empty when nobody is signed in, or the person isn't known by an id.
 */
export const accountOwner = ({ backendUrl, authToken, userId }: SignedInAccount): string =>
  backendUrl && authToken && userId ? sha256(JSON.stringify([backendUrl.replace(/\/+$/, ''), userId])) : ''
