import type { Fields } from '../../../base/json/fields'
import { type AppCall, postToApp, resolveToken } from '../../controlLine/postToApp'

/** A script's call to the application that its environment names. Never fails. */
export const callApp = async (env: NodeJS.ProcessEnv, call: Omit<AppCall, 'token'>): Promise<Fields> =>
  postToApp({
    baseUrl: env.NUVRO_BROWSER_URL,
    token: env.NUVRO_BROWSER_TOKEN || (await resolveToken(env.NUVRO_BROWSER_TOKEN_FILE)),
    thread: env.NUVRO_BROWSER_THREAD,
    ...call,
  })
