import type { GetConfigPayload } from '../../account/configuration'
import type { ApiJson } from '../../backend/apiJson'

/** The backend's judge, called as the person signed in at that moment. */
export const judgeRoute =
  (getConfigPayloadAsync: GetConfigPayload, apiJson: ApiJson) => async (body: object, timeoutMs: number) => {
    const { backendUrl, authToken: token } = await getConfigPayloadAsync({ includeCli: false })
    if (!backendUrl || !token)
      throw Object.assign(new Error('Sign in to Nuvro to use the ambient judge.'), { status: 401 })
    return apiJson(backendUrl, '/api/ambient/judge', { method: 'POST', body, token, timeoutMs })
  }
