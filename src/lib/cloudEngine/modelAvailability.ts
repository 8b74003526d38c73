import type { Result } from '../../types'
import type { GetConfigPayload } from '../account/configuration'
import type { ApiJson } from '../backend/apiJson'
import { createSharedResultCache } from '../backend/sharedResultCache'
import { MINUTE_MS } from '../base/durations'
import { messageOf } from '../base/errors'
import { recordOf } from '../base/json/fields'
import { HEALTH_ROUTE } from './backendChoice'

/** Without `modelIds` nothing is known; it never means that no model is served. */
type ModelAvailability = Result<{ modelIds: string[] | null; ready?: boolean }>

export interface ModelAvailabilityNeeds {
  getConfigPayloadAsync: GetConfigPayload
  apiJson: ApiJson
  now?: () => number
}

/** Which tiers the person's backend serves, for the engine pickers. Never fails. */
export function createModelAvailability({ getConfigPayloadAsync, apiJson, now }: ModelAvailabilityNeeds) {
  const answers = createSharedResultCache<ModelAvailability>({ ttlMs: 5 * MINUTE_MS, now })

  async function ask(backendUrl: string, token: string): Promise<ModelAvailability> {
    const { models, ready } = recordOf(await apiJson(backendUrl, HEALTH_ROUTE, { token, timeoutMs: 6000 }))
    const modelIds = Array.isArray(models)
      ? models.map(model => String(recordOf(model).id ?? '').slice(0, 60)).filter(Boolean)
      : null
    return { ok: true, modelIds, ready: ready === true }
  }

  return async function getNuvro2ModelAvailability(): Promise<ModelAvailability> {
    try {
      const { backendUrl, authToken } = await getConfigPayloadAsync({ includeCli: false })
      if (!authToken) return { ok: false, modelIds: null }
      return await answers.get(`${backendUrl}|${authToken}`, () => ask(backendUrl, authToken))
    } catch (error) {
      return { ok: false, modelIds: null, error: messageOf(error).slice(0, 200) }
    }
  }
}
