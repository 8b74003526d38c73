import type { ApiJson } from '../backend/apiJson'
import { firstText, recordOf, textOf } from '../base/json/fields'
import type { GetConfigPayload, MainConfig } from './configuration'
import type { NuvroCredentials } from './credentials'

export interface LocalFleetAccountNeeds {
  getConfigPayloadAsync: GetConfigPayload
  loadNuvroCredsAsync: () => Promise<NuvroCredentials>
  apiJson: ApiJson
}

/** The configuration with the id of the person whose token is in use, which need not be the saved sign-in's. */
export async function loadLocalFleetAccount(needs: LocalFleetAccountNeeds): Promise<MainConfig> {
  const config = await needs.getConfigPayloadAsync({ includeCli: false })
  const { backendUrl, authToken: token } = config
  if (!token) return { ...config, userId: '' }
  const saved = await needs.loadNuvroCredsAsync()
  if (saved.token === token && saved.userId) return { ...config, userId: saved.userId }
  const profile = recordOf(await needs.apiJson(backendUrl, '/api/profile/me', { token, timeoutMs: 10_000 }))
  return { ...config, userId: firstText(profile, ['id', 'user_id']) || textOf(recordOf(profile.user).id) }
}
