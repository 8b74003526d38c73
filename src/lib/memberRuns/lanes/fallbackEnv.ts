import { createCredentialsFile } from '../../account/credentialsFile'
import { readSettings } from '../../application/settings'
import { createFileQueue } from '../../base/files/fileQueue'
import type { LaneContext } from './lane'

/** The sign-in and the backend as they are now: a run on the fast lane keeps both, whatever changes meanwhile. */
export async function nuvroFallbackEnv({ env, home }: Pick<LaneContext, 'env' | 'home'>) {
  const { queueFileOperation } = createFileQueue()
  const saved = await createCredentialsFile({ home, queueFileOperation }).read()
  const token = env.TARQUEN_AUTH_TOKEN || (saved.state === 'read' && saved.credentials.token)
  return {
    ...env,
    ...(token && { TARQUEN_AUTH_TOKEN: token }),
    QV_BACKEND_URL: env.QV_BACKEND_URL || readSettings(env).backendUrl,
  }
}
