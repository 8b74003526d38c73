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
    token: textOf(token) ?? textOf(access_token),
    refreshToken: textOf(refresh_token),
    userId: textOf(user_id),
    email: textOf(email),
    provider: textOf(provider),
  }
}

/** Ids may come as numbers. An empty text is as good as none. */
function textOf(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' ? String(value) || undefined : undefined
}
