/** How a business computer's feed is reached: with the person's sign-in, or not at all. */
import type { ApiJson } from '../../backend/apiJson'
import { isRecord } from '../../base/json/json'
import { answered, backendFailure, type FeedAnswer, failed, SIGNED_OUT } from '../answers'
import type { CloudSource } from '../source'

export interface BackendRequest {
  method?: string
  body?: object
}

export type SignIn = () => Promise<{ backendUrl: string; authToken?: string | null; userId?: string }>

/** Rejects with an error that carries `statusCode`. */
export type BackendCall = (pathname: string, request?: BackendRequest) => Promise<unknown>

/** One of the business's own feed routes. Never rejects. */
export type FeedRoute = (
  source: CloudSource,
  pathname: string,
  request?: BackendRequest,
) => Promise<FeedAnswer>

export function createBackendCall(signIn: SignIn, apiJson: ApiJson): BackendCall {
  return async (pathname, { method = 'GET', body } = {}) => {
    const { backendUrl, authToken: token } = await signIn()
    if (!token) throw Object.assign(new Error(SIGNED_OUT.message), { statusCode: SIGNED_OUT.status })
    return apiJson(backendUrl, pathname, {
      method,
      body,
      token,
      timeoutMs: method === 'GET' ? 15_000 : 30_000,
    })
  }
}

export function createFeedRoute(cloud: BackendCall): FeedRoute {
  return ({ businessId }, pathname, request) =>
    cloud(`/api/business/${encodeURIComponent(businessId)}/feed${pathname}`, request).then(
      data => (isRecord(data) ? answered(data) : failed(502, 'Could not read Element.')),
      backendFailure,
    )
}

export const post = (body: object): BackendRequest => ({ method: 'POST', body })
export const put = (body: object): BackendRequest => ({ method: 'PUT', body })

export const cardRoute = (cardId: string, rest: string) => `/cards/${encodeURIComponent(cardId)}/${rest}`
