import type { GetConfigPayload, MainConfig } from '../../account/configuration'
import type { ApiJsonOptions, GoogleApiJson } from '../../backend/apiJson'
import { type Fields, recordOf } from '../../base/json/fields'

export type GoogleCall = (pathname: string, options?: ApiJsonOptions) => Promise<Fields>

export interface GoogleCallerNeeds {
  getConfigPayloadAsync: GetConfigPayload
  googleApiJson: GoogleApiJson
}

/** Calls the backend's Google routes as the signed-in person, on behalf of a business. Null without a sign-in. */
export async function googleCaller(
  { getConfigPayloadAsync, googleApiJson }: GoogleCallerNeeds,
  businessId?: string,
): Promise<{ call: GoogleCall; config: MainConfig } | null> {
  const config = await getConfigPayloadAsync({ includeCli: false })
  const { backendUrl, authToken: token } = config
  const call: GoogleCall = async (pathname, options) =>
    recordOf(await googleApiJson(backendUrl, pathname, { ...options, token, businessId }))
  return token ? { call, config } : null
}
