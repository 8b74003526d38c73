import { join } from 'node:path'
import { isRecord } from '../base/json/json'

/** The folder that the application shares with the product's command-line tool. */
export const getNuvroDir = (home: string) => join(home, '.nuvro')
export const getNuvroCredentialsPath = (home: string) => join(getNuvroDir(home), 'credentials.json')

/** The person's sign-in. An empty record means that nobody is signed in. */
export interface NuvroCredentials {
  token?: string
  refreshToken?: string
  userId?: string
  email?: string
  provider?: string
}

/** Reads the record of the credentials file, or the answer of a sign-in, which has the same fields. */
export function normalizeNuvroCredsPayload(payload: unknown): NuvroCredentials {
  const { token, access_token, refresh_token, user_id, email, provider } = isRecord(payload) ? payload : {}
  return {
    token: textOrDigits(token) ?? textOrDigits(access_token),
    refreshToken: textOrDigits(refresh_token),
    userId: textOrDigits(user_id),
    email: textOrDigits(email),
    provider: textOrDigits(provider),
  }
}

/** Ids may come as numbers. An empty text is as good as none. */
function textOrDigits(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' ? String(value) || undefined : undefined
}
